/*
 * Puts a PicCarousel into a sheet and lets it work directly on the caller's list of pictures. The
 * plus button in the toolbar starts the carousel's own way of choosing a picture, and is shown or
 * hidden again whenever the carousel reports a new length. Hiding the sheet hands the list to the
 * callback. The carousel is made in initComponentContent, so whatever uses it has to run after
 * that.
 */
import type { Anim } from '../../base/animation.ts';
import type { Button } from '../../base/button.ts';
import type { Layout } from '../../base/container.ts';
import { registerView } from '../../base/views.ts';
import { device } from '../../core/device/device.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { createBackButton, createBarButton } from '../../toolkit/bar-button.ts';
import { Sheet } from '../../toolkit/sheet.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { PicCarousel } from './picture-carousel.ts';
import { MOST_PICTURES, type PictureEntry } from './picture-entry.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelSheetPictureSelection: ViewSheetPictureSelection;
  }
}

export interface SelectionConfig {
  /** The form's own list: what the user does changes it. */
  pictures: PictureEntry[];
  limit?: number;
  /** Pictures can only be looked at. */
  disabled?: boolean;
  title?: string;
  /** Runs with the list when the sheet is left, whichever way. */
  callback?: (pictures: PictureEntry[]) => void;
}

/** Where the pictures of a form are added, looked at and deleted. */
export class ViewSheetPictureSelection extends Sheet {
  override cls = 'pictureSelection';
  override layout: Layout = 'fit';
  override tabletWidth = 400;
  override showViewRendered = true;
  declare viewConfig: Sheet['viewConfig'] & SelectionConfig;
  private addButton!: Button;
  private carousel!: PicCarousel;

  protected override initComponent(): void {
    super.initComponent();
    // Looks the carousel up at the tap, as it doesn't exist yet when the button is made.
    const add = (): void => this.carousel.choosePicture();
    this.addButton = createBarButton('buttonPlus.png', text('item.edit.addPhoto'), add);
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.hide())],
        right: [this.addButton],
        titleBottom: this.viewConfig.title || text('pictures'),
      }),
    );
  }

  override initComponentContent(): void {
    // A second run would add another carousel on the same list.
    if (this.componentContentInitialized) return;
    sendEventTracking({ page: 'sheetPictureSelection' });
    const { pictures, limit, disabled } = this.viewConfig;
    // Only a missing limit falls back to MOST_PICTURES; a limit of 0 stays 0.
    const carousel = PicCarousel.create({ pictures, maxPictures: limit ?? MOST_PICTURES, readOnly: disabled === true });
    this.carousel = carousel;
    this.add(carousel);
    carousel.addListener('carouselLengthChanged', () => this.updateAddButton());
    // The event tells only of later changes, so the first state is set here.
    this.updateAddButton();
    super.initComponentContent();
  }

  /** The empty card itself says what to do where there are no pictures yet. */
  private updateAddButton(): void {
    const { count, maxPictures, readOnly } = this.carousel;
    // With room for five, the button shows for one to four pictures.
    this.addButton.setVisible(!readOnly && count > 0 && count < maxPictures);
  }

  override onViewActivated(): void {
    super.onViewActivated();
    // Looks at the whole list, deleted entries included: where saved pictures were all deleted,
    // the choice doesn't open by itself.
    if (device.deviceReady && this.viewConfig.pictures.length === 0) this.carousel.choosePicture();
  }

  override hide(anim?: Anim | string | boolean): this {
    // Runs before the sheet is hidden, and not again when hide is called on a sheet that already
    // is.
    if (!this.hidden) this.viewConfig.callback?.(this.viewConfig.pictures);
    return super.hide(anim);
  }
}

registerView('panelSheetPictureSelection', ViewSheetPictureSelection);
