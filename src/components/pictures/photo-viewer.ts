/*
 * Shows one picture on a full page and lets the user zoom it between one and three times the size
 * that fits. The drawn size follows from the orientation, the zoom factor, the picture's natural
 * size and the room in the body: changeSize, resetSize and onOrientationChange alter the first
 * two, and draw turns the result into pixels for the frame. Loading starts in onViewReady, and the
 * first size is set through the ResizeObserver that the load event attaches. On a device the
 * orientation comes from the device controller, which is watched from onViewReady on.
 */
import './photo-viewer.css';
import { Button } from '../../base/button.ts';
import { Container } from '../../base/container.ts';
import type { GestureEvent } from '../../base/gestures.ts';
import { dispatch } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { device } from '../../core/device/device.ts';
import '../../core/device-controller.ts';
import type { DeviceOrientation } from '../../core/device-controller.ts';
import { getStartOptions } from '../../core/local-config.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { ImageClass } from '../../model/image.ts';
import { Panel } from '../../toolkit/panel.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelPhoto: ViewPhoto;
  }
}

/** Of the size that fits the page. */
const LARGEST = 3;
/**
 * Factors for one press of a button or a key. From the fitted size, six steps in give about 2.99;
 * a seventh would pass LARGEST and is ignored.
 */
const ZOOM_IN = 1.2;
const ZOOM_OUT = 0.8;
/** So many pixels between two fingers, more or less, double the picture. */
const PINCH_LENGTH = 200;

interface Point {
  x: number;
  y: number;
}

/** Shows a picture over the whole page: it can be made larger and moved, and stays upright when the phone is turned. */
export class ViewPhoto extends Panel {
  static override popUp = 'fullscreen' as const;
  override cls = 'panelPhoto';
  override scroll = 'both' as const;
  override backgroundNoForm = true;
  /**
   * Waiting ends with the picture's load or error event, so both handlers call setWaiting(false).
   */
  override autoRemoveWaiting = false;
  override keepsFocus = true;
  declare viewConfig: Panel['viewConfig'] & { image: ImageClass };

  orientation: DeviceOrientation = 'portrait';
  /** 1: the whole picture fits the page. */
  private zoom = 1;
  private readonly picture = document.createElement('img');
  /**
   * Gets its size in pixels from draw and is what getPictureStart measures; the picture inside
   * gets no size from this code.
   */
  private readonly frame = document.createElement('div');
  private buttons!: Container;
  /**
   * Between the two fingers at the latest pinch event, so that the next one counts only the change
   * since then.
   */
  private distance = 0;

  override initComponentContent(): void {
    this.buttons = Container.create({ cls: 'photoButtons', items: this.createButtons() });
    this.addDocked(this.buttons);
    this.frame.className = 'picContainer';
    this.frame.append(this.picture);
    this.getTargetEl().append(this.frame);
    this.picture.alt = '';
    this.listen(this.picture, 'load', () => this.onPictureLoaded());
    this.listen(this.picture, 'error', () => this.setWaiting(false));
    this.listen(this.body, 'singletap', () => this.el.classList.toggle('onlyPhoto'));
    this.listenToZoom();
    super.initComponentContent();
  }

  private createButtons(): Button[] {
    const buttons = [Button.create({ text: text('finish'), handler: () => this.onBackAction() })];
    if (!device.deviceReady) {
      buttons.push(
        Button.create({ text: text('zoom.in'), handler: () => this.changeSize(ZOOM_IN) }),
        Button.create({ text: text('zoom.out'), handler: () => this.changeSize(ZOOM_OUT) }),
      );
    }
    // Steps through portrait, right, left and back to portrait by the same method that the
    // device's own turns use.
    if (getStartOptions().dev) {
      const next = { portrait: 'right', right: 'left', left: 'portrait' } as const;
      const turn = (): void => this.onOrientationChange(next[this.orientation]);
      buttons.push(Button.create({ text: 'Test', handler: turn }));
    }
    return buttons;
  }

  private listenToZoom(): void {
    this.listen(this.body, 'pinchstart', (event) => {
      event.preventDefault();
      this.distance = event.distance;
    });
    this.listen(this.body, 'pinch', (event) => {
      // Fingers that go from 100 to 120 pixels apart give 1 + 20 / 200 = 1.1. Such factors
      // multiply from event to event, and the point between the fingers stays in place.
      this.changeSize(1 + (event.distance - this.distance) / PINCH_LENGTH, this.getMiddle(event));
      this.distance = event.distance;
    });
    this.listen(this.el, 'keydown', ({ key }) => {
      if (key === '+') this.changeSize(ZOOM_IN);
      if (key === '-') this.changeSize(ZOOM_OUT);
    });
  }

  override onViewReady(): void {
    super.onViewReady();
    sendEventTracking({ page: 'panelPhoto' });
    this.picture.src = this.viewConfig.image.getSource();
    if (!device.deviceReady) return;
    const onChange = (orientation: DeviceOrientation): void => this.onOrientationChange(orientation);
    dispatch({ controller: 'controllerDevice', action: 'watchOrientationChange', onChange });
    this.own(() => dispatch({ controller: 'controllerDevice', action: 'stopWatchOrientationChange' }));
  }

  private onPictureLoaded(): void {
    // An observer reports once soon after it starts, which gives the picture its first size. Later
    // reports fit it again when the body changes size, and the zoom goes back to 1. It starts only
    // after loading, because the natural sizes are 0 before that and give no ratio.
    const observer = new ResizeObserver(() => this.resetSize());
    observer.observe(this.body);
    this.own(() => observer.disconnect());
    this.setWaiting(false);
  }

  onOrientationChange(orientation: DeviceOrientation): void {
    // Has to be set before resetSize, as getSize swaps the picture's sides by it. In portrait
    // neither class below is set.
    this.orientation = orientation;
    // The phone is turned one way, the picture the other.
    this.el.classList.toggle('turnLeft', orientation === 'right');
    this.el.classList.toggle('turnRight', orientation === 'left');
    this.resetSize();
  }

  /** The whole picture, as large as the page has room for it. */
  resetSize(): void {
    this.zoom = 1;
    this.draw();
  }

  /** The size that the picture takes on the page. */
  private getSize(): Point {
    const { naturalWidth, naturalHeight } = this.picture;
    const { clientWidth, clientHeight } = this.body;
    const isUpright = this.orientation === 'portrait';
    const ratio = isUpright ? naturalWidth / naturalHeight : naturalHeight / naturalWidth;
    // The tighter side decides. A picture of 2000 x 1000 on a page of 400 x 800 has the ratio 2
    // when upright: min(400, 1600) = 400 wide and 200 high. Turned, the ratio is 0.5: min(400,
    // 400) = 400 wide and 800 high.
    const width = Math.min(clientWidth, clientHeight * ratio) * this.zoom;
    return { x: width, y: width / ratio };
  }

  private draw(): void {
    const { x, y } = this.getSize();
    this.frame.style.width = `${x}px`;
    this.frame.style.height = `${y}px`;
    // The frame has just changed its size, so the boundary is renewed before changeSize scrolls
    // within it.
    this.scroller?.updateBoundary();
  }

  /** Makes the picture larger or smaller. What is seen at the given place, by default in the middle, stays there. */
  changeSize(factor: number, place = { x: this.body.clientWidth / 2, y: this.body.clientHeight / 2 }): void {
    const zoom = this.zoom * factor;
    // A step that leaves the range is dropped, not cut to the limit: at 2.8 a factor of 1.2 would
    // give 3.36, and the zoom stays 2.8.
    if (zoom > LARGEST || zoom < 1) return;
    const { scroller } = this;
    if (!scroller) return;
    // Measured before draw, since the formula below needs the start of the picture at its old
    // size.
    const before = this.getPictureStart();
    this.zoom = zoom;
    this.draw();
    // With place.x 200, a picture that begins at -100 and the factor 1.2, the point lies 300
    // pixels inside the picture and then 360. Scrolling to 360 - 200 = 160 brings it back to 200.
    scroller.scrollTo({ x: (place.x - before.x) * factor - place.x, y: (place.y - before.y) * factor - place.y });
  }

  /** Where the picture begins, from the upper left corner of the page. */
  private getPictureStart(): Point {
    const page = this.body.getBoundingClientRect();
    const picture = this.frame.getBoundingClientRect();
    // Negative where the picture has been scrolled out over the left or upper edge.
    return { x: picture.left - page.left, y: picture.top - page.top };
  }

  private getMiddle({ changedTouches }: GestureEvent): Point {
    const { left, top } = this.body.getBoundingClientRect();
    // Averages one coordinate over the touches: 100 and 200 give 50 + 100 = 150.
    const middle = (read: (touch: { pageX: number; pageY: number }) => number): number =>
      changedTouches.reduce((sum, touch) => sum + read(touch) / changedTouches.length, 0);
    return { x: middle(({ pageX }) => pageX) - left, y: middle(({ pageY }) => pageY) - top };
  }

  override onBackAction(): void {
    this.hide('fade');
  }
}

registerView('panelPhoto', ViewPhoto);
