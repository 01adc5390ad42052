/*
 * Keeps a card for each shown entry of the form's picture list, followed by an empty card where
 * there are no pictures or room for more. Adding and removing change that list in place, then the
 * cards, and end in onLengthChanged, which adjusts the empty card and reports the new count. A
 * saved picture is only marked as deleted, so the list can be longer than the count.
 */
import './picture-cards.css';
import { Button } from '../../base/button.ts';
import type { Config } from '../../base/component.ts';
import { Container } from '../../base/container.ts';
import { device } from '../../core/device/device.ts';
import { text } from '../../core/texts.ts';
import { ImageClass } from '../../model/image.ts';
import { Carousel, type CarouselEvents } from '../../toolkit/carousel.ts';
import { turnByWheel } from '../../toolkit/wheel-turns.ts';
import { ItemIcon } from '../item-icon.ts';
import { chooseFile } from './file-upload.ts';
import { createEntry, isShown, MOST_PICTURES, type PictureEntry } from './picture-entry.ts';
import { showPhoto } from './show-photo.ts';

export interface PicCarouselEvents extends CarouselEvents {
  carouselLengthChanged: [count: number];
}

/** The pictures of a form, one on each card. As long as there is room, the last card takes another one. */
export class PicCarousel extends Carousel {
  declare readonly Events: PicCarouselEvents;
  override cls = 'picCarousel';
  /** The form's own list, which changes with every picture that comes or goes. */
  pictures: PictureEntry[] = [];
  maxPictures = MOST_PICTURES;
  readOnly = false;
  /**
   * Set only while such a card is in the carousel; updateEmptyCard adds and removes it.
   */
  private emptyCard?: Container;

  protected override initComponent(): void {
    this.items = this.pictures.filter(isShown).map((entry) => this.createCard(entry));
    super.initComponent();
    this.updateEmptyCard();
    turnByWheel(this);
  }

  get count(): number {
    // Deleted entries don't count, so deleting a saved picture makes room for another.
    return this.pictures.filter(isShown).length;
  }

  private createCard(entry: PictureEntry): Container {
    const { selectImage } = entry;
    const card = createCard({ image: selectImage, clickFunction: () => showPhoto(selectImage) });
    if (this.readOnly) return card;
    card.add(
      Button.create({
        text: text('delete.picture'),
        ui: 'decline',
        cls: 'kv-button-big',
        handler: () => this.removePicture(entry, card),
      }),
    );
    return card;
  }

  private createEmptyCard(): Container {
    if (this.readOnly) return createCard({});
    return createCard({
      isEdit: true,
      showImageOnChange: false,
      clickFunction: device.deviceReady ? () => this.choosePicture() : undefined,
      listeners: { change: (picture) => picture instanceof ImageClass && this.addPicture(picture) },
    });
  }

  private updateEmptyCard(): void {
    // With maxPictures 5, no pictures want the card even when read-only, four want it unless
    // read-only, and five don't.
    const isWanted = this.count === 0 || (!this.readOnly && this.count < this.maxPictures);
    // Nothing to do where the card is already as wanted; without this a second one would be added.
    if (isWanted === Boolean(this.emptyCard)) return;
    if (this.emptyCard) {
      this.remove(this.emptyCard);
      this.emptyCard = undefined;
      return;
    }
    this.emptyCard = this.createEmptyCard();
    this.add(this.emptyCard);
  }

  /** Lets the user take a picture or choose one. */
  choosePicture(): void {
    if (!this.emptyCard) return;
    this.setActiveItem(this.emptyCard, true);
    // With deviceReady the picture comes through the callback, otherwise through the change event
    // of the card's own file input. Both end in addPicture.
    if (device.deviceReady) chooseFile({ callback: (picture) => this.addPicture(picture) });
    else this.emptyCard.el.querySelector<HTMLInputElement>('input[type="file"]')?.click();
  }

  private addPicture(picture: ImageClass): void {
    const entry = createEntry(picture);
    const card = this.createCard(entry);
    this.pictures.push(entry);
    // The entry is already in the list, so the count includes it: as the third picture it goes to
    // index 2, right before the empty card.
    this.insert(this.count - 1, card);
    this.setActiveItem(card);
    this.onLengthChanged();
  }

  private removePicture(entry: PictureEntry, card: Container): void {
    // A new picture leaves the list and its request is stopped. A saved one stays in it with its
    // new status, so that whoever gets the list can tell what was deleted.
    if (entry.status === 'new') {
      this.pictures.splice(this.pictures.indexOf(entry), 1);
      entry.request?.abort();
    } else {
      entry.status = 'deleted';
    }
    // The card before takes over while the old one is still there. For the first card the index is
    // -1, which gives undefined, and no other card is made active here.
    const before = this.items[this.items.indexOf(card) - 1];
    if (before) this.setActiveItem(before);
    this.remove(card);
    this.onLengthChanged();
  }

  private onLengthChanged(): void {
    this.updateEmptyCard();
    this.fireEvent('carouselLengthChanged', this.count);
  }
}

function createCard(icon: Config<ItemIcon>): Container {
  // The given settings come last and win over these defaults.
  const picture = ItemIcon.create({ size: { width: '', height: '' }, border: true, centerImage: true, ...icon });
  return Container.create({ cls: 'panelPictureContainer', items: [picture] });
}
