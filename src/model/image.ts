import { shrinkPhoto } from '../core/photo.ts';
import { getUrl } from '../core/urls.ts';

/** How a frame cuts a picture: `scale` and the offsets are fractions of the frame's and the drawn picture's width. */
export interface CropInfo {
  scale: number;
  x: number;
  y: number;
}

export type ImageSize = 'small' | 'large';

/** What a picture is made from: nothing, a file name, an address or inline source, or a picture's own fields. */
export type ImageInput = ImageClass | string | Partial<ImageClass> | null | undefined;

export const EMPTY_IMAGE = 'data:image/gif;base64,R0lGODlhAQABAIAAAP///////yH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==';

/** A picture, wherever its bytes are: on the device, on the service, or nowhere. It is shared, never copied. */
export class ImageClass {
  file?: Blob;
  /** An inline source or an address on the device. */
  source?: string;
  /** The file's name in its folder. */
  fileName?: string;
  /** The service keeps the file only until a record names it. */
  isTemporary = false;
  cropInfo?: CropInfo;
  /** Without a size, the large version is shown. */
  handlePathSize = false;
  /** "kvi/item/" */
  path?: string;

  /** A picture stays the object that it is. */
  static from(input: ImageInput): ImageClass {
    if (input instanceof ImageClass) return input;
    const image = new ImageClass();
    if (!input) image.setEmptyImage();
    else if (typeof input !== 'string') Object.assign(image, input);
    else if (/data:image|file:/.test(input)) image.source = input;
    else image.fileName = input;
    return image;
  }

  /** Takes a file that the user has chosen in a browser; fails when it is no picture. */
  static async fromFile(file: Blob): Promise<ImageClass> {
    const bitmap = await createImageBitmap(file, { resizeWidth: 1, resizeHeight: 1 });
    bitmap.close();
    const photo = await shrinkPhoto(file);
    return ImageClass.from({ file: photo, source: URL.createObjectURL(photo) });
  }

  /** Where to show it from. With `false` the bare file name. */
  getSource(size?: ImageSize | false): string {
    if (this.source) return this.source;
    if (!this.path || size === false || !this.fileName) return this.fileName ?? '';
    const folder = this.isTemporary ? '' : (size ?? (this.handlePathSize ? 'large' : ''));
    return getUrl(this.path + (folder && `${folder}/`) + encodeURIComponent(this.fileName));
  }

  isEmpty(): boolean {
    return this.source === EMPTY_IMAGE;
  }

  setEmptyImage(): void {
    this.file = undefined;
    this.fileName = undefined;
    this.source = EMPTY_IMAGE;
    this.isTemporary = false;
  }

  setPath(path: string): void {
    if (!this.isTemporary) this.path = path;
  }

  setTemporary(isTemporary: boolean): void {
    this.isTemporary = isTemporary;
    if (isTemporary) this.path = 'kvi/temp/';
  }

  setHandlePathSize(handlePathSize: boolean): void {
    this.handlePathSize = handlePathSize;
  }
}
