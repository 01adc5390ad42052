import './picture-cards.css';
import { Button } from '../../base/button.ts';
import { sameCode } from '../../base/code.ts';
import { openView, registerView } from '../../base/views.ts';
import { device } from '../../core/device/device.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { ImageClass } from '../../model/image.ts';
import type { Item } from '../../model/item.ts';
import type { User } from '../../model/user.ts';
import { createBackButton } from '../../toolkit/bar-button.ts';
import { Carousel } from '../../toolkit/carousel.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { turnByWheel } from '../../toolkit/wheel-turns.ts';
import { ItemPictureCard } from './item-picture-card.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelPicture: ViewPicture;
  }
}

/** An item's pictures are known by these numbers. */
const PLACES = [1, 2, 3, 4, 5];

export interface PictureScreenConfig {
  /** Its pictures are shown, or changed in place. */
  itemObject?: Item;
  /** Without an item: whose picture is shown. */
  userObject?: User;
  /** Pictures can only be looked at. */
  disabled?: boolean;
  newItem?: boolean;
  /** The screen tells that there is something to save. */
  pictureChanged?: boolean;
}

/** An item's pictures, one on each card. Who edits the item has five places for them and says which is the main one. */
export class ViewPicture extends Carousel {
  override cls = 'itemPictures';
  declare viewConfig: Carousel['viewConfig'] & PictureScreenConfig;
  declare items: ItemPictureCard[];
  private deleteButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    const { itemObject, userObject } = this.viewConfig;
    this.deleteButton = Button.create({
      text: text('delete.picture'),
      ui: 'decline',
      handler: () => this.setPicture(this.getActiveItem() as ItemPictureCard),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.deleteButton],
        titleTop: itemObject ? itemObject.name || text('item.edit.newItem') : userObject?.name,
        titleBottom: text('pictures'),
      }),
    );
  }

  override initComponentContent(): void {
    this.add(...this.createCards());
    this.addListener('cardswitch', () => this.update());
    this.update();
    turnByWheel(this);
    sendEventTracking({ page: 'picture' });
    super.initComponentContent();
  }

  private createCards(): ItemPictureCard[] {
    const { itemObject, userObject, disabled } = this.viewConfig;
    if (!itemObject) return [ItemPictureCard.create({ picture: ImageClass.from(userObject?.getPicture(true)) })];
    if (!disabled) return PLACES.map((pictureId) => this.createPlace(itemObject, pictureId));
    const places = PLACES.filter((pictureId) => getPicture(itemObject, pictureId));
    if (places.length === 0) return [ItemPictureCard.create()];
    return places.map((pictureId) => ItemPictureCard.create({ picture: getPicture(itemObject, pictureId) }));
  }

  private createPlace(item: Item, pictureId: number): ItemPictureCard {
    const card = ItemPictureCard.create({
      data: pictureId,
      picture: getPicture(item, pictureId),
      onPicture: (picture) => this.crop(picture, () => this.setPicture(card, picture)),
      onMain: () => {
        item.setDisplayPicture(pictureId);
        this.viewConfig.pictureChanged = true;
      },
    });
    return card;
  }

  /** Until the user has finished that, everything stays as it is. */
  private crop(picture: ImageClass, buttonDoneHandler: () => void): void {
    openView('panelPictureCrop', { picture, buttonDoneHandler });
  }

  /** Puts a picture into a place, or deletes the one that is there. */
  private setPicture(card: ItemPictureCard, picture?: ImageClass): void {
    const { itemObject: item } = this.viewConfig;
    const pictureId = card.data as number;
    if (!item) return;
    const displayPic = picture && item.getPictureById(pictureId)?.displayPic;
    item.setPicture({ pictureId, reference: picture, displayPic, changed: true });
    const first = PLACES.find((place) => getPicture(item, place));
    if (first && !item.getDisplayPic()) item.setDisplayPicture(first);
    this.viewConfig.pictureChanged = true;
    card.setPicture(picture);
    this.update();
  }

  private update(): void {
    const { itemObject, disabled } = this.viewConfig;
    const main = itemObject?.getDisplayPic()?.pictureId;
    for (const card of this.items) card.selectPicture(sameCode(card.data as number, main));
    const active = this.getActiveItem() as ItemPictureCard | undefined;
    this.deleteButton.setVisible(Boolean(itemObject && !disabled && active?.picture));
  }

  /** Nobody makes a new item's pictures screen to look at empty places. */
  override onViewActivated(): void {
    super.onViewActivated();
    const { newItem, itemObject } = this.viewConfig;
    if (newItem && device.deviceReady && !itemObject?.getPictures()) this.items[0]?.choosePicture();
  }
}

function getPicture(item: Item, pictureId: number): ImageClass | undefined {
  const reference = item.getPictureById(pictureId)?.reference;
  return reference?.isEmpty() ? undefined : reference;
}

registerView('panelPicture', ViewPicture);
