/** The door to everything that fingers, pens, the mouse and the keyboard do to the page: see `GestureEvent`. */
import './keyboard-taps.ts';

export { cancelGestures, restart } from './fingers.ts';
export { type Finger, GestureEvent, type GestureName } from './gesture-event.ts';
export { slideBetween } from './slide-between.ts';
export { listenToTaps, makeTappable } from './taps.ts';
