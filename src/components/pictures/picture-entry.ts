import type { Code } from '../../base/code.ts';
import { ImageClass } from '../../model/image.ts';
import type { Upload, UploadProgress } from './file-upload.ts';

/** One of the pictures of a form. */
export interface PictureEntry {
  /** "deleted": the service still has it. A new picture that is deleted leaves the list. */
  status: 'saved' | 'new' | 'deleted';
  selectImage: ImageClass;
  /** Of a picture that the service has. */
  picCode?: Code;
  /** Of a new one; no other picture ever gets the same. */
  pictureId?: number;
  /**
   * The file's name with the service. Of a new picture it is missing until it is sent, then it is "pending", and after a
   * failure "error", or "failed" when the user knows of it.
   */
  uploadId?: string;
  request?: Upload;
  progress?: UploadProgress;
}

/** So many pictures an item or a cost can have. */
export const MOST_PICTURES = 5;

let lastPictureId = 0;

export function createEntry(selectImage: ImageClass): PictureEntry {
  lastPictureId += 1;
  return { status: 'new', selectImage, pictureId: lastPictureId };
}

export function isShown({ status }: PictureEntry): boolean {
  return status !== 'deleted';
}

/** It couldn't be sent. */
export function hasFailed({ uploadId }: PictureEntry): boolean {
  return uploadId === 'error' || uploadId === 'failed';
}

/** A picture that the service has: its name, or what a record says of it. */
export type StoredPicture = string | { picCode?: Code; reference: string };

/** The entries for what a record holds: stored pictures, whose folder is `path` ("kvi/cost/"), and entries of before. */
export function toEntries(
  pictures: string | readonly (StoredPicture | PictureEntry)[] | null | undefined,
  path: string,
): PictureEntry[] {
  const list = typeof pictures === 'string' ? [pictures.trim()] : (pictures ?? []);
  return list.filter(Boolean).map((picture) => {
    if (typeof picture === 'object' && 'selectImage' in picture) return picture;
    const { picCode, reference } = typeof picture === 'string' ? { reference: picture } : picture;
    const selectImage = ImageClass.from({ fileName: reference, path, handlePathSize: true });
    return { status: 'saved', picCode, uploadId: reference, selectImage };
  });
}
