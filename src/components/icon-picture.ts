import { cssSize, cssUrl } from '../base/dom.ts';
import { type CropInfo, EMPTY_IMAGE, type ImageClass } from '../model/image.ts';

/** How an icon frames its picture; sizes are pixels. Without any of it the picture fills the icon. */
export interface IconFrame {
  imageSize?: { width?: number; height?: number };
  /** The space between the icon's edge and the picture. */
  imageBorderSpacer?: number | { width?: number; height?: number };
  imageBorderRadius?: number;
  /** Of a picture that is higher than its frame, so much is cut off above. */
  imageOffset?: number;
  /** Such a picture is cut from its middle, not from its top. */
  centerImage?: boolean;
  imageStyle?: Partial<CSSStyleDeclaration>;
}

/** What is seen in an icon: a picture, cut as it is wanted or drawn through a stencil, or a text where there is none. */
export class IconPicture {
  readonly el = document.createElement('div');
  readonly img = document.createElement('img');
  private readonly note = document.createElement('div');

  constructor({ imageSize, imageBorderSpacer = 0, imageBorderRadius, imageOffset = 0, ...options }: IconFrame) {
    const { el, img, note } = this;
    el.className = 'iconFrame';
    if (imageSize?.width) el.style.width = cssSize(imageSize.width);
    if (imageSize?.height) el.style.height = cssSize(imageSize.height);
    const { width = 0, height = 0 } =
      typeof imageBorderSpacer === 'number'
        ? { width: imageBorderSpacer, height: imageBorderSpacer }
        : imageBorderSpacer;
    el.style.inset = `${height}px ${width}px`;
    if (imageBorderRadius !== undefined) el.style.borderRadius = cssSize(imageBorderRadius);
    img.className = 'img';
    img.alt = '';
    img.src = EMPTY_IMAGE;
    if (imageOffset > 0) img.style.objectPosition = `50% ${-imageOffset}px`;
    else if (options.centerImage) img.style.objectPosition = '50% 50%';
    Object.assign(img.style, options.imageStyle);
    note.className = 'placeHolderText';
    el.append(img, note);
  }

  show(image: ImageClass): void {
    this.img.src = image.isEmpty() ? EMPTY_IMAGE : image.getSource();
    this.crop(image.cropInfo);
  }

  /** Draws what a crop says of the picture; without one the picture fills the frame. */
  crop(info?: CropInfo): void {
    const { style } = this.img;
    this.img.classList.toggle('cropped', info !== undefined);
    // The offsets are fractions of the width that the picture is drawn with.
    const inWidths = (factor: number): string => `${factor * 100}cqw`;
    style.width = info ? inWidths(info.scale) : '';
    style.left = info ? inWidths(info.scale * info.x) : '';
    style.top = info ? inWidths(info.scale * info.y) : '';
  }

  setMask(address: string): void {
    this.img.classList.toggle('masked', address !== '');
    this.img.style.maskImage = address && cssUrl(address);
  }

  /** Says something in place of the picture, or over it. */
  setNote(text: string): void {
    this.note.textContent = text;
  }

  /** Width by height, once the picture is there. */
  getSideRatio(): number | null {
    const { naturalWidth, naturalHeight } = this.img;
    return naturalHeight > 0 ? naturalWidth / naturalHeight : null;
  }
}
