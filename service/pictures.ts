import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { readdir, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import { InTurn } from './in-turn.ts';
import { randomToken } from './secrets.ts';

// To learn its size alone, a small drawing may take minutes and more memory than there is.
sharp.block({ operation: ['VipsForeignLoadSvg'] });

/** The folders under kvi/. Each has a small and a large version of every picture. */
export type PictureKind = 'user' | 'item' | 'cost' | 'ad' | 'chatImages';

/** A cut, as the client's crop sheet makes it: all three are measured in widths, of the cut and of the drawn picture. */
export interface CropInfo {
  scale: number;
  x: number;
  y: number;
}

const KINDS: PictureKind[] = ['user', 'item', 'cost', 'ad', 'chatImages'];
const SMALL = 240;
const LARGE = 1280;
const FORMATS = ['jpeg', 'png', 'webp', 'gif', 'heif', 'tiff'];
const DAY = 24 * 60 * 60 * 1000;
/** Pixels. Only a JPEG is made smaller while it is unpacked, all others are in memory as a whole. */
const LARGEST = 30_000_000;
const LARGEST_JPEG = 100_000_000;

/**
 * The pictures that people upload. What is kept is drawn anew from the upload, without the place and time that a phone
 * writes into it, under a name that nobody can guess: pictures are shown without a log-in.
 */
export class Pictures {
  readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
    for (const kind of KINDS) {
      for (const size of ['small', 'large']) mkdirSync(join(folder, kind, size), { recursive: true });
    }
    mkdirSync(join(folder, 'temp'), { recursive: true });
  }

  /** Answers the file name, or nothing when the bytes are no picture. */
  async add(kind: PictureKind, bytes: Buffer, crop?: CropInfo): Promise<string | undefined> {
    const picture = await read(bytes, crop);
    if (!picture) return undefined;
    const name = `${randomToken()}.jpg`;
    await this.write(join(kind, 'large', name), picture);
    await this.write(join(kind, 'small', name), await small(picture));
    return name;
  }

  /** A picture's height by its width. */
  async ratioOf(kind: PictureKind, name: string): Promise<number> {
    const { width, height } = await sizeOf(sharp(join(this.folder, kind, 'large', name)));
    return Math.round((height / width) * 1000) / 1000;
  }

  /** Has one of the service's own pictures there, under a name that stays the same. */
  put(kind: PictureKind, name: string, picture: Buffer): void {
    for (const size of ['small', 'large']) {
      const path = join(this.folder, kind, size, name);
      if (!existsSync(path)) writeFileSync(path, picture);
    }
  }

  /** Keeps a picture under kvi/temp/ until the record that it belongs to is saved. */
  async addTemporary(bytes: Buffer, crop?: CropInfo): Promise<string | undefined> {
    const picture = await read(bytes, crop);
    if (!picture) return undefined;
    await this.forgetTemporary();
    const name = `${randomToken()}.jpg`;
    await this.write(join('temp', name), picture);
    return name;
  }

  /**
   * The record of a temporary picture is saved. Answers false when there is no such picture; one that was kept already,
   * for a record that couldn't be saved then, is there.
   */
  async keepTemporary(kind: PictureKind, name: string): Promise<boolean> {
    if (!isPictureName(name)) return false;
    const large = join(this.folder, kind, 'large', name);
    if (!existsSync(large)) {
      const isMoved = await rename(join(this.folder, 'temp', name), large).then(
        () => true,
        () => false,
      );
      if (!isMoved) return false;
    }
    const time = new Date();
    await utimes(large, time, time);
    await this.write(join(kind, 'small', name), await small(large));
    return true;
  }

  /** Removes what was kept for a record that has never been saved. */
  async forgetUnused(kind: PictureKind, isUsed: (name: string) => boolean): Promise<void> {
    const folder = join(this.folder, kind, 'large');
    for (const name of await readdir(folder)) {
      if ((await isOld(join(folder, name))) && !isUsed(name)) this.remove(kind, name);
    }
  }

  remove(kind: PictureKind, name: string | null): void {
    if (!name || !isPictureName(name)) return;
    for (const size of ['small', 'large']) rmSync(join(this.folder, kind, size, name), { force: true });
  }

  private async write(path: string, picture: Buffer): Promise<void> {
    await writeFile(join(this.folder, path), picture, { flush: true });
  }

  /** Temporary pictures whose record was never saved. */
  private async forgetTemporary(): Promise<void> {
    const folder = join(this.folder, 'temp');
    for (const name of await readdir(folder)) {
      const file = join(folder, name);
      if (await isOld(file)) await rm(file, { force: true });
    }
  }
}

/** A file that has just gone isn't. */
async function isOld(file: string): Promise<boolean> {
  const found = await stat(file).catch(() => undefined);
  return found !== undefined && found.mtimeMs < Date.now() - DAY;
}

/** Whether a name is one that the service has given: it can't lead out of its folder. */
export function isPictureName(name: string): boolean {
  return /^[\w-]{32}\.jpg$/.test(name);
}

/** What the client sends as "cropInfo"; nothing when the picture is to be taken whole. */
export function readCropInfo(value: unknown): CropInfo | undefined {
  const { scale, x, y } = (value ?? {}) as Partial<CropInfo>;
  const isCut = Number.isFinite(scale) && Number.isFinite(x) && Number.isFinite(y) && Number(scale) > 0;
  return isCut ? { scale: Number(scale), x: Number(x), y: Number(y) } : undefined;
}

const uploads = new InTurn();

/** Upright, cut, no larger than it is shown. One at a time: a small file may need a lot of memory. */
function read(bytes: Buffer, crop?: CropInfo): Promise<Buffer | undefined> {
  return uploads.run('', () => draw(bytes, crop));
}

async function draw(bytes: Buffer, crop?: CropInfo): Promise<Buffer | undefined> {
  try {
    const { format } = await sharp(bytes).metadata();
    if (!FORMATS.includes(format)) return undefined;
    const limitInputPixels = format === 'jpeg' ? LARGEST_JPEG : LARGEST;
    // A photo that lost its end is shown by browsers, so it is taken as far as it can be seen.
    let picture = sharp(bytes, { limitInputPixels, failOn: 'none' }).autoOrient();
    if (crop) picture = cut(picture, await sizeOf(picture), crop);
    return await encode(picture.resize({ width: LARGE, height: LARGE, fit: 'inside', withoutEnlargement: true }));
  } catch {
    return undefined;
  }
}

function small(picture: Buffer | string): Promise<Buffer> {
  return encode(sharp(picture).resize({ width: SMALL, height: SMALL, fit: 'outside', withoutEnlargement: true }));
}

function encode(picture: Sharp): Promise<Buffer> {
  return picture.flatten({ background: '#ffffff' }).jpeg({ quality: 84, mozjpeg: true }).toBuffer();
}

async function sizeOf(picture: Sharp): Promise<{ width: number; height: number }> {
  const { autoOrient } = await picture.metadata();
  return autoOrient;
}

/** The square that the cut shows; one that reaches beyond the picture is moved into it. */
function cut(picture: Sharp, size: { width: number; height: number }, { scale, x, y }: CropInfo): Sharp {
  const side = Math.max(1, Math.round(Math.min(size.width / scale, size.width, size.height)));
  const within = (start: number, length: number) => Math.min(Math.max(0, Math.round(start)), length - side);
  const left = within(-x * size.width, size.width);
  const top = within(-y * size.width, size.height);
  return picture.extract({ left, top, width: side, height: side });
}
