import { type Code, sameCode } from '../base/code.ts';
import { getUrl } from '../core/urls.ts';
import { ImageClass, type ImageInput } from './image.ts';

export interface ItemPicture {
  pictureId: Code;
  /** The empty picture where the user has deleted one. */
  reference: ImageClass;
  /** 1: the one that is shown for the item. */
  displayPic: number;
  /** The user has chosen or deleted it, and the service doesn't know yet. */
  changed?: boolean;
}

export interface PictureNode {
  object: ItemPicture[];
}

/** A picture as it is received, or chosen by the user. */
interface PictureInput {
  pictureId: Code;
  reference?: ImageInput;
  displayPic?: Code;
  changed?: boolean;
}

/** An item's pictures. */
export class ItemPictureList {
  node?: PictureNode;

  set(node?: { object?: readonly PictureInput[] } | null): void {
    this.node = undefined;
    if (!node) return;
    this.node = { object: [] };
    for (const picture of node.object ?? []) this.setPicture(picture);
  }

  setPicture({ pictureId, reference, displayPic, changed }: PictureInput): void {
    const image = ImageClass.from(reference);
    image.setPath('kvi/item/');
    image.setHandlePathSize(true);
    const picture = { pictureId, reference: image, displayPic: Number(displayPic ?? 0), changed };
    this.node ??= { object: [] };
    const index = this.getIndex(pictureId);
    if (index === undefined) this.node.object.push(picture);
    else this.node.object[index] = picture;
  }

  setDisplayPicture(pictureId: Code): void {
    for (const picture of this.node?.object ?? []) picture.displayPic = sameCode(picture.pictureId, pictureId) ? 1 : 0;
  }

  getIndex(pictureId: Code): number | undefined {
    const index = this.node?.object.findIndex((picture) => sameCode(picture.pictureId, pictureId)) ?? -1;
    return index < 0 ? undefined : index;
  }

  getById(pictureId: Code): ItemPicture | undefined {
    return this.node?.object.find((picture) => sameCode(picture.pictureId, pictureId));
  }

  getAll(): ItemPicture[] | undefined {
    return this.node?.object;
  }

  hasPictures(): boolean {
    return this.node?.object.some(({ reference }) => !reference.isEmpty()) ?? false;
  }

  getDisplayPic(): ItemPicture | undefined {
    return this.node?.object.find(({ displayPic }) => displayPic === 1);
  }

  /** The address of the picture that is shown for the item. */
  getAddress(large = false): string | undefined {
    const source = this.getDisplayPic()?.reference.getSource(false);
    if (!source || /^(?:https?:|blob:|data:|file:)/.test(source)) return source;
    return getUrl(`kvi/item/${large ? 'large' : 'small'}/${encodeURIComponent(source)}`);
  }

  copyNode(): PictureNode | undefined {
    return this.node && { object: this.node.object.map((picture) => ({ ...picture })) };
  }

  /** What tells two lists apart. */
  getComparable(): unknown[] {
    return (this.node?.object ?? []).map(({ pictureId, reference, displayPic }) => [
      String(pictureId),
      displayPic,
      reference.getSource(false),
      reference.cropInfo ?? null,
    ]);
  }
}
