/*
 * Lets the user move and zoom a picture within a square target and hands the chosen crop to a
 * handler. The place and width are kept in a CropArea as shares of the target's side, which draw
 * turns into percentages. Drags and arrow keys go through moveBy, pinches, the wheel and the other
 * keys through zoomBy, which also sets the slider, and the slider itself through zoomTo. The area
 * exists only once the picture has loaded; until then such input changes nothing.
 */
import './picture-crop.css';
import { Button } from '../../base/button.ts';
import type { GestureEvent } from '../../base/gestures.ts';
import { isShortcut } from '../../base/keyboard-taps.ts';
import { registerView } from '../../base/views.ts';
import { getFormFactor } from '../../core/platform.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import type { ImageClass } from '../../model/image.ts';
import { createBackButton } from '../../toolkit/bar-button.ts';
import { Sheet } from '../../toolkit/sheet.ts';
import { Slider } from '../../toolkit/slider.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { CropArea } from './crop-area.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelPictureCrop: ViewPictureCrop;
  }
}

export interface CropConfig {
  /** Gets the crop that the user chooses. */
  picture: ImageClass;
  /** The user has finished. */
  buttonDoneHandler: (picture: ImageClass) => void;
}

/** The slider goes on for so many times the window's width. */
const ZOOM_RANGE = 3;
/**
 * Turns shares into CSS percentages and slider steps: a width of 1.25 is 125 in both.
 */
const PERCENT = 100;
/** What a key moves the picture by, and what it or a step of the wheel makes it larger by. */
const STEP = 0.05;

const ARROWS: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-STEP, 0],
  ArrowRight: [STEP, 0],
  ArrowUp: [0, -STEP],
  ArrowDown: [0, STEP],
};

/** Lets the user choose the square part of a new picture that is shown. */
export class ViewPictureCrop extends Sheet {
  override cls = 'pictureCrop';
  override tabletHeight = 648;
  override autoRemoveWaiting = false;
  override showViewRendered = true;
  declare viewConfig: Sheet['viewConfig'] & CropConfig;

  private readonly target = document.createElement('div');
  private readonly picture = document.createElement('img');
  private doneButton!: Button;
  private zoomSlider?: Slider;
  private area?: CropArea;
  /** Between the two fingers of a pinch. */
  private distance = 0;

  protected override initComponent(): void {
    super.initComponent();
    // Hidden until the picture has loaded, because finish takes the crop from the area that is
    // made then.
    this.doneButton = Button.create({
      text: text('finish'),
      ui: 'confirm',
      hidden: true,
      handler: () => this.finish(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.hide())],
        right: [this.doneButton],
        titleBottom: text('adjust.picture'),
      }),
    );
  }

  override initComponentContent(): void {
    // A second run would build the target, its listeners and the slider again.
    if (this.componentContentInitialized) return;
    sendEventTracking({ page: 'pictureCrop' });
    this.buildTarget();
    // On a phone zoomSlider stays undefined, so each use of it has to allow for that.
    if (getFormFactor() !== 'phone') this.addSlider();
    super.initComponentContent();
  }

  private buildTarget(): void {
    const { target, picture } = this;
    target.className = 'pictureCropContainer';
    // A div takes the focus only with a tabIndex, and without focus it would get no keydown
    // events.
    target.tabIndex = 0;
    target.role = 'application';
    target.ariaLabel = text('adjust.picture');
    picture.alt = '';
    target.append(picture);
    const room = document.createElement('div');
    room.className = 'pictureCropRoom';
    room.append(target);
    this.getTargetEl().append(room);
    // Attached before onViewReady sets the source, so that neither outcome of loading is missed.
    this.listen(picture, 'load', () => this.onPictureLoaded());
    this.listen(picture, 'error', () => this.setWaiting(false));
    this.listen(target, 'dragstart', (event) => this.onDrag(event));
    this.listen(target, 'drag', (event) => this.onDrag(event));
    this.listen(target, 'pinchstart', (event) => {
      event.preventDefault();
      this.distance = event.distance;
    });
    this.listen(target, 'pinch', ({ distance }) => {
      // Growth is added, not multiplied: fingers 30 pixels further apart on a target of 300 pixels
      // add 0.1 to the width, however large it is.
      this.zoomBy((distance - this.distance) / target.clientWidth);
      this.distance = distance;
    });
    this.listen(target, 'keydown', (event) => this.onKey(event));
    // The handler calls preventDefault, which a passive listener would ignore.
    this.listen(target, 'wheel', (event) => this.onWheel(event), { passive: false });
  }

  private addSlider(): void {
    // Disabled until onPictureLoaded knows the range.
    this.zoomSlider = Slider.create({ label: 'Zoom', disabled: true });
    // A pinch to the width 1.237 sets the slider to 123. If that value came back and were applied,
    // the width would drop to 1.23, so a value that matches the current width is ignored.
    const zoom = (_slider: unknown, _thumb: unknown, value: number): void => {
      // The slider also follows the fingers, in whole steps.
      if (this.area && value !== toSlider(this.area.width)) this.zoomTo(value / PERCENT);
    };
    this.zoomSlider.addListener({ drag: zoom, change: zoom });
    this.add(this.zoomSlider);
  }

  override onViewReady(): void {
    super.onViewReady();
    this.setWaiting(true);
    this.picture.src = this.viewConfig.picture.getSource();
  }

  private onPictureLoaded(): void {
    const { naturalWidth, naturalHeight } = this.picture;
    this.area = new CropArea(naturalWidth / naturalHeight);
    // The range hangs on the picture's shape: a smallest width of 1 gives a slider from 100 to
    // 400.
    const minValue = toSlider(this.area.minWidth);
    if (this.zoomSlider) {
      Object.assign(this.zoomSlider, { minValue, maxValue: minValue + ZOOM_RANGE * PERCENT });
      // Comes after the range and after the area is set, so that a change event from here matches
      // the area's width and is ignored.
      this.zoomSlider.setValue(toSlider(this.area.width));
      this.zoomSlider.enable();
    }
    this.draw();
    this.doneButton.show();
    this.setWaiting(false);
  }

  private onDrag(event: GestureEvent): void {
    event.preventDefault();
    const side = this.target.clientWidth;
    // Pixels become shares of the side: a step of 30 on a target of 300 moves the picture by 0.1.
    this.moveBy(event.stepX / side, event.stepY / side);
  }

  private onKey(event: KeyboardEvent): void {
    // Key combinations that count as shortcuts keep their usual effect.
    if (isShortcut(event)) return;
    const way = ARROWS[event.key];
    if (way) this.moveBy(...way);
    else if (event.key === '+') this.zoomBy(2 * STEP);
    else if (event.key === '-') this.zoomBy(-2 * STEP);
    else return;
    // Reached only by keys that were used here; others, such as Tab, have returned above and still
    // work as usual.
    event.preventDefault();
  }

  private onWheel(event: WheelEvent): void {
    event.preventDefault();
    // Only the direction counts, not how far the wheel went: down makes the width 0.05 smaller, up
    // 0.05 larger.
    this.zoomBy(-Math.sign(event.deltaY) * STEP);
  }

  private moveBy(x: number, y: number): void {
    this.area?.moveBy(x, y);
    this.draw();
  }

  private zoomBy(growth: number): void {
    if (!this.area) return;
    this.zoomTo(this.area.width + growth);
    // Reads the width back from the area, so the slider shows what the area holds and not what was
    // asked for.
    this.zoomSlider?.setValue(toSlider(this.area.width));
  }

  private zoomTo(width: number): void {
    this.area?.setWidth(width);
    this.draw();
  }

  private draw(): void {
    if (!this.area) return;
    const { left, top, width } = this.area;
    const { style } = this.picture;
    style.left = `${left * PERCENT}%`;
    style.top = `${top * PERCENT}%`;
    style.width = `${width * PERCENT}%`;
  }

  private finish(): void {
    const { picture, buttonDoneHandler } = this.viewConfig;
    this.hide();
    // Has to be set before the handler runs, which gets the same picture object.
    picture.cropInfo = this.area?.getCropInfo();
    buttonDoneHandler(picture);
  }
}

function toSlider(width: number): number {
  // Rounds down to whole steps: 1.378 becomes 137.
  return Math.floor(width * PERCENT);
}

registerView('panelPictureCrop', ViewPictureCrop);
