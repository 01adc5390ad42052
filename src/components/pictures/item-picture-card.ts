import { Container } from '../../base/container.ts';
import { device } from '../../core/device/device.ts';
import { text } from '../../core/texts.ts';
import { ImageClass } from '../../model/image.ts';
import { RadioField } from '../../toolkit/checkbox.ts';
import { ItemIcon } from '../item-icon.ts';
import { chooseFile } from './file-upload.ts';

/** One of an item's places for pictures, or a picture that can only be looked at. */
export class ItemPictureCard extends Container {
  override cls = 'panelPictureContainer';
  picture?: ImageClass;
  /** The user has chosen a picture, which isn't shown yet. Without it, the card can't be changed. */
  onPicture?: (picture: ImageClass) => void;
  /** The user wants this to be the main picture. */
  onMain?: () => void;
  private icon!: ItemIcon;
  private mainField?: RadioField;

  protected override initComponent(): void {
    super.initComponent();
    const { picture, onPicture } = this;
    this.icon = ItemIcon.create({
      size: { width: '', height: '' },
      border: true,
      isEdit: onPicture !== undefined,
      showImageOnChange: false,
      clickFunction: onPicture && device.deviceReady ? () => this.choosePicture() : undefined,
      listeners: { change: (chosen) => chosen instanceof ImageClass && onPicture?.(chosen) },
    });
    this.add(this.icon);
    if (this.onMain) this.addMainField(this.onMain);
    this.setPicture(picture);
  }

  private addMainField(check: () => void): void {
    this.mainField = RadioField.create({
      name: 'displayPic',
      cls: 'displayPictureSelection',
      label: text('item.picture.select.mainPicture'),
      listeners: { check },
    });
    this.add(this.mainField);
  }

  /** Shows another picture, or none. */
  setPicture(picture?: ImageClass): void {
    this.picture = picture;
    this.icon.setImage(picture, true);
    // Without a picture there is nothing to choose, but the row keeps its place.
    this.mainField?.el.classList.toggle('x-hidden-visibility', !picture);
  }

  /** Shows whether this is the main picture. */
  selectPicture(isMain: boolean): void {
    if (this.mainField) this.mainField.input.checked = isMain;
  }

  /** On a phone: with the camera or from the album. */
  choosePicture(): void {
    if (this.onPicture) chooseFile({ callback: this.onPicture });
  }
}
