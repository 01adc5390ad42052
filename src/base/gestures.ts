/** The door to everything that fingers, pens, the mouse and the keyboard do to the page: see `GestureEvent`. */
import './keyboard-taps.ts';

export { cancelGestures } from './fingers.ts';
export { GestureEvent, type GestureName } from './gesture-event.ts';
export { slideBetween } from './slide-between.ts';
export { listenToTaps, makeTappable } from './taps.ts';
