import '../base/button.css';
import '../toolkit/standard-row.css';
import './item-icon.css';
import { Component, type ComponentEvents } from '../base/component.ts';
import { createDiv, cssSize, getXY } from '../base/dom.ts';
import { type GestureEvent, listenToTaps, makeTappable } from '../base/gestures.ts';
import { markup, setContent } from '../base/markup.ts';
import { spinnerMarkup } from '../base/spinner.ts';
import { alert } from '../core/alert.ts';
import { device } from '../core/device/device.ts';
import { removeFocus } from '../core/focus.ts';
import { logDebug, logInfo } from '../core/log.ts';
import { text } from '../core/texts.ts';
import { type CropInfo, ImageClass, type ImageInput } from '../model/image.ts';
import { type IconFrame, IconPicture } from './icon-picture.ts';

type OnImageLoad = (image: ImageClass, img: HTMLImageElement) => void;

export interface ItemIconEvents extends ComponentEvents {
  /** Another picture, or the address of another stencil. */
  change: [picture: ImageClass | string];
  /** Only where the icon was told to look out for it: see `onImageLoad`. */
  imageLoad: [image: ImageClass];
}

interface IconSize {
  width: number | string;
  height: number | string;
}

/** The pressed look goes before a click keeps the page busy. */
const CLICK_DELAY = 1;
const PRESSED_DELAY = 100;

/**
 * A picture that can be tapped: an item, a person, a module, a category. It carries a title, a count and a label, can
 * be changed by the user, and can be deleted after it was held.
 *
 *     ItemIcon.create({ image: user.getPicture(), text: user.name, size: 64, clickFunction: () => this.show(user) });
 */
export class ItemIcon extends Component implements IconFrame {
  declare readonly Events: ItemIconEvents;
  override baseCls = 'itemIcon';
  image: ImageInput | Blob = undefined;
  /** Whether there is a picture. */
  emptyPicture = true;
  /** Pixels of a square, or both sides; a text as in a style sheet. */
  size: number | IconSize = 64;
  /** The title below the picture, or on a label over it. */
  text = '';
  titleOver = false;
  /** Without it, the icon doesn't react to taps. */
  clickFunction?: (icon: this) => void;
  /** Milliseconds until the pressed look, or true for the usual delay. */
  pressedDelay: boolean | number = false;
  /** Address of a stencil that the picture is seen through; without a picture, it has the colour of the text. */
  mask = '';
  /** The user may choose another picture: in a browser a tap opens the choice of files. */
  isEdit = false;
  /** false: a chosen picture is only reported. */
  showImageOnChange = true;
  /** What stands where there is no picture: the usual text, another one, or false for none. */
  textOver: boolean | string | (() => string) = true;
  textOverFixed = '';
  textOverFontSize?: number;
  badgeText: string | number = '';
  /** Marks an item that everybody can find. */
  badgePublic = false;
  infoText = '';
  infoTextBGCls = 'ux-background-lightGreen';
  /** false: what the icon stands for isn't available. */
  statusValue?: boolean;
  /** Runs when the icon is deleted: it is held until a cross appears, and the cross is tapped. */
  deleteFunction?: (icon: this) => void;
  /** Holding the icon deletes it at once. */
  quickDelete = false;
  /** Shows a cross at all times, and runs when it is tapped. */
  hasDeleteBadge?: (icon: this) => void;
  /** The picture stands on a tile, in this colour or in grey. */
  border = false;
  iconBackground = '';
  borderRadius?: number;
  topMargin = 0;
  imagePadding = 0;
  /** The picture is as high as it is wide, also above a title. */
  squareIcon = false;
  imageSize?: IconFrame['imageSize'];
  imageBorderSpacer?: IconFrame['imageBorderSpacer'];
  imageBorderRadius?: number;
  imageOffset?: number;
  centerImage = false;
  imageStyle?: Partial<CSSStyleDeclaration>;
  /** Runs each time that a picture has loaded. */
  onImageLoad?: OnImageLoad;
  /** Every tap switches the icon on or off, which spreads from the finger. */
  clickAnim?: { active: boolean };
  /** What an icon container finds the icon by. */
  itemData: unknown = undefined;
  /** The icon was held and offers to be deleted. */
  isScared = false;

  private picture = ImageClass.from(null);
  private frame!: IconPicture;
  private readonly box = createDiv('iconPicture');
  private readonly pressedIndicator = createDiv('iconPressedIndicator');
  private fileInput?: HTMLInputElement;
  private spinner?: HTMLElement;
  private currentTextOver: string | (() => string) = '';
  private onNextLoad?: OnImageLoad;
  private latestInput?: ImageInput | Blob;
  private cancelPressed?: () => void;
  private ignoreNextTap = false;
  /** The last tap was a full one, so the browser may open its choice of files. */
  private opensFiles = false;

  protected override initComponent(): void {
    super.initComponent();
    this.addCls('x-hasbadge', this.squareIcon ? 'squareIcon' : '');
    this.buildBox();
    this.buildTitle();
    const { width, height } = typeof this.size === 'object' ? this.size : { width: this.size, height: this.size };
    this.setIconSize(width, height);
    if (this.imagePadding) this.el.style.padding = cssSize(this.imagePadding);
    this.setMask(this.mask, true);
    this.setImage(this.image, true);
    this.setBadge(this.badgeText);
    this.setInfo(this.infoText);
    this.setStatus(this.statusValue);
    if (this.badgePublic) this.setBadgePublic();
    if (this.clickAnim) this.showActive(this.clickAnim.active);
    this.setDisabled(this.disabled);
    this.listenToFinger();
  }

  private buildBox(): void {
    this.frame = new IconPicture(this);
    this.frame.img.addEventListener('load', () => this.onPictureLoaded());
    this.frame.el.append(this.pressedIndicator);
    if (this.textOverFontSize) this.frame.el.style.fontSize = `${this.textOverFontSize / 16}rem`;
    this.box.classList.toggle('iconBackground', this.border);
    this.box.style.background = this.iconBackground;
    if (this.borderRadius !== undefined) this.box.style.borderRadius = cssSize(this.borderRadius);
    if (this.topMargin) this.el.style.setProperty('--icon-top', cssSize(this.topMargin));
    this.box.append(this.frame.el);
    this.el.append(this.box);
    if (this.isEdit && !device.deviceReady) this.addFileInput();
    if (this.hasDeleteBadge) this.addCross('x-deleteBadge', () => this.hasDeleteBadge?.(this));
  }

  private buildTitle(): void {
    if (!this.text) return;
    const title = createDiv(this.titleOver ? 'title titleOver' : 'title');
    setContent(title, markup`<span class="text">${this.text}</span>`);
    (this.titleOver ? this.box : this.el).append(title);
    this.el.classList.toggle('hasTitle', !this.titleOver);
  }

  protected override afterRender(): void {
    super.afterRender();
    if (!this.emptyPicture) this.frame.show(this.picture);
  }

  // ---------------------------------------------------------------------------------------------------- the picture

  getImage(): ImageClass {
    return this.picture;
  }

  /** Shows another picture; a file of the browser as soon as it is read. `onLoad` runs when it can be seen. */
  async setImage(input: ImageInput | Blob, silent = false, onLoad?: OnImageLoad): Promise<void> {
    this.latestInput = input;
    const image = input instanceof Blob ? await readFile(input) : ImageClass.from(input);
    if (!image || this.latestInput !== input || this.isDestroyed) return;
    if (this.rendered && !this.showImageOnChange && !silent) {
      this.fireEvent('change', image);
      return;
    }
    this.picture = image;
    this.emptyPicture = image.isEmpty();
    this.onNextLoad = onLoad;
    this.el.classList.toggle('noPic', this.emptyPicture);
    if (this.textOver !== false) this.setTextOver(this.chooseTextOver());
    if (!this.rendered) return;
    this.frame.show(image);
    if (!silent) this.fireEvent('change', image);
  }

  private onPictureLoaded(): void {
    const { picture, onNextLoad, frame } = this;
    if (this.emptyPicture) return;
    this.onNextLoad = undefined;
    onNextLoad?.(picture, frame.img);
    this.onImageLoad?.(picture, frame.img);
    if (onNextLoad || this.onImageLoad || this.centerImage) this.fireEvent('imageLoad', picture);
  }

  setMask(address: string, silent = false): void {
    this.mask = address;
    this.frame.setMask(address);
    if (this.rendered && !silent) this.fireEvent('change', address);
  }

  setImageStyle(property: string, value: string): void {
    this.frame.img.style.setProperty(property, value);
  }

  /** Width by height of the picture; null until there is one. */
  getImageSideRatio(): number | null {
    return this.frame.getSideRatio();
  }

  cropImage(crop: CropInfo): void {
    this.frame.crop(crop);
  }

  setTextOver(textOver: string | (() => string)): void {
    this.currentTextOver = textOver;
    this.frame.setNote(this.getTextOver());
    if (this.fileInput)
      this.fileInput.ariaLabel = this.ariaLabel || this.getTextOver() || text('item.edit.changePhoto');
  }

  getTextOver(): string {
    const { currentTextOver } = this;
    return typeof currentTextOver === 'function' ? currentTextOver() : currentTextOver;
  }

  private chooseTextOver(): string | (() => string) {
    if (typeof this.textOver !== 'boolean') return this.textOver;
    if (this.textOverFixed) return this.textOverFixed;
    if (this.isEdit) return text(this.emptyPicture ? 'item.edit.addPhoto' : 'item.edit.changePhoto');
    return this.emptyPicture && !this.mask ? text('no.photo') : '';
  }

  /** Lies over the picture, so that a tap is the browser's own. */
  private addFileInput(): void {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', name: 'file', accept: 'image/*' });
    this.listen(input, 'click', (event) => {
      // The keyboard's click has no finger that could have strayed.
      if (event.detail !== 0 && !this.opensFiles) event.preventDefault();
    });
    this.listen(input, 'change', () => {
      const [file] = input.files ?? [];
      input.value = '';
      if (file) this.setImage(file);
    });
    this.fileInput = input;
    // What has the name is what the keyboard comes to.
    input.ariaLabel = this.ariaLabel || text('item.edit.changePhoto');
    this.el.ariaLabel = null;
    this.box.append(input);
  }

  /** The user can't choose another picture any more. */
  setEditable(editable: boolean): void {
    if (editable) return;
    this.fileInput?.remove();
    this.fileInput = undefined;
    this.isEdit = false;
    this.setTextOver('');
  }

  // ------------------------------------------------------------------------------------------------ badges and labels

  /** A count at the corner; nothing and 0 take it away. */
  setBadge(badge: string | number): this {
    this.badgeText = badge;
    this.setLabel('x-badge x-badge-count', Number(badge) === 0 ? '' : String(badge));
    return this;
  }

  getBadge(): string | number {
    return this.badgeText;
  }

  setBadgePublic(): this {
    this.badgePublic = true;
    const badge = this.setLabel('x-badge x-badge-public ux-background-lightGreen', ' ');
    badge?.setAttribute('role', 'img');
    badge?.setAttribute('aria-label', text('item.name.public'));
    return this;
  }

  setInfo(info: string): this {
    this.infoText = info;
    this.setLabel(`iconInfo ${this.infoTextBGCls}`, info);
    return this;
  }

  /** Each kind of label is there once. */
  private setLabel(cls: string, label: string): HTMLElement | undefined {
    this.box.querySelector(`:scope > .${cls.split(' ').slice(0, 2).join('.')}`)?.remove();
    if (!label) return undefined;
    const el = createDiv(cls);
    el.textContent = label;
    this.box.append(el);
    return el;
  }

  setStatus(status: boolean | undefined): this {
    this.statusValue = status;
    this.el.classList.toggle('unavailable', status === false);
    return this;
  }

  setIconSize(width: number | string, height: number | string): void {
    this.size = { width, height };
    this.setWidth(width);
    this.setHeight(height);
  }

  override setDisabled(disabled: boolean): void {
    super.setDisabled(disabled);
    this.el.classList.toggle('iconDisabled', disabled);
    if (this.fileInput) this.fileInput.disabled = disabled;
  }

  /** While it is busy, a spinner turns in place of the picture. Afterwards the icon is enabled. */
  setLoading(on: boolean): void {
    this.spinner?.remove();
    this.spinner = undefined;
    if (on) {
      this.spinner = createDiv('iconLoading');
      setContent(this.spinner, spinnerMarkup(true));
      this.box.append(this.spinner);
    }
    this.el.ariaBusy = on ? 'true' : null;
    this.setDisabled(on);
  }

  // ------------------------------------------------------------------------------------------------------ the finger

  private listenToFinger(): void {
    const { el, signal } = this;
    // Where the browser's input lies over the icon, it is what the keyboard comes to.
    if (!this.fileInput && (this.clickFunction || this.deleteFunction)) makeTappable(el);
    listenToTaps(
      el,
      'region',
      {
        tapstart: () => this.onTapStart(),
        tapcancel: () => this.removeClicked(),
        // Whatever becomes of the tap, the finger has gone.
        tap: () => this.later(CLICK_DELAY, () => this.removeClicked()),
        singletap: (event) => this.onSingleTap(event),
        taphold: () => this.onTapHold(),
      },
      signal,
    );
    this.listen(el, 'keydown', ({ key, target }) => {
      if (key === 'Delete' && target === el && !this.disabled) this.deleteItem();
    });
  }

  private isClickable(): boolean {
    return !this.disabled && !this.isScared && Boolean(this.clickFunction || this.fileInput);
  }

  private onTapStart(): void {
    this.ignoreNextTap = false;
    this.opensFiles = false;
    this.removeClicked();
    if (!this.isClickable()) return;
    const delay = this.pressedDelay === true ? PRESSED_DELAY : Number(this.pressedDelay);
    if (delay > 0) this.cancelPressed = this.later(delay, () => this.addCls('iconClicked'));
    else this.addCls('iconClicked');
  }

  removeClicked(): void {
    this.cancelPressed?.();
    this.removeCls('iconClicked');
  }

  private onSingleTap(event: GestureEvent): void {
    if (!this.isClickable() || this.ignoreNextTap) return;
    this.opensFiles = this.el.classList.contains('iconClicked');
    logDebug('itemIcon: tapAction: condition true');
    event.stopPropagation();
    // The browser's late click would reach the next screen.
    if (!this.fileInput) event.preventDefault();
    removeFocus();
    this.later(CLICK_DELAY, () => this.click(event));
  }

  private click({ pageX, pageY }: GestureEvent): void {
    if (this.clickAnim) {
      const [left, top] = getXY(this.frame.el);
      this.pressedIndicator.style.left = `${pageX - left}px`;
      this.pressedIndicator.style.top = `${pageY - top}px`;
      this.showActive(!this.clickAnim.active);
    }
    this.clickFunction?.(this);
  }

  activate(): void {
    this.showActive(true);
  }

  deactivate(): void {
    this.showActive(false);
  }

  private showActive(active: boolean): void {
    if (!this.clickAnim) return;
    this.clickAnim.active = active;
    this.el.classList.toggle('iconActivate', active);
    this.el.classList.toggle('iconDeactivate', !active);
    this.el.setAttribute('aria-pressed', String(active));
  }

  // -------------------------------------------------------------------------------------------------------- deleting

  private onTapHold(): void {
    if (!this.deleteFunction) return;
    this.ignoreNextTap = this.isScared;
    this.scareIcon(!this.isScared);
    if (this.isScared && this.quickDelete) this.deleteItem();
  }

  /** The icon trembles and offers to be deleted, or calms down again. */
  scareIcon(on: boolean): void {
    this.isScared = on;
    this.removeClicked();
    this.el.classList.toggle('scared', on);
    this.box.querySelector(':scope > .iconDelete')?.remove();
    if (on && !this.quickDelete) this.addCross('iconDelete', () => this.deleteItem());
  }

  deleteItem(): void {
    this.deleteFunction?.(this);
  }

  private addCross(cls: string, onTap: () => void): void {
    const cross = document.createElement('button');
    cross.type = 'button';
    cross.className = `iconCross ${cls}`;
    cross.ariaLabel = text('delete');
    // The icon below feels nothing of it.
    const tapstart = (event: GestureEvent): void => event.stopPropagation();
    const singletap = (event: GestureEvent): void => {
      event.stopEvent();
      onTap();
    };
    listenToTaps(cross, 'region', { tapstart, singletap }, this.signal);
    this.box.append(cross);
  }
}

async function readFile(file: Blob): Promise<ImageClass | undefined> {
  try {
    return await ImageClass.fromFile(file);
  } catch (error) {
    logInfo('The chosen file is no picture', String(error));
    alert({
      title: text('promo.add.error.input_picture.title'),
      msg: text('general.error.picture.text'),
      ui: 'decline',
    });
    return undefined;
  }
}
