import './picture-strip.css';
import { now } from '../../base/clock.ts';
import { openView } from '../../base/views.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { text } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import type { Params } from '../../net/request.ts';
import { TextFieldOption } from '../../toolkit/option-row.ts';
import { ItemIcon } from '../item-icon.ts';
import {
  hasFailed,
  isShown,
  MOST_PICTURES,
  type PictureEntry,
  type StoredPicture,
  toEntries,
} from './picture-entry.ts';
import type { SelectionConfig } from './picture-selection.ts';
import type { TemporaryUploads } from './temporary-uploads.ts';

const TILE = 52;
/** The sheet isn't asked for again while it is still on its way. */
const TAP_LOCK = 1000;

export interface StripConfig {
  /** The first picture stands at the right, the others follow to the left. */
  reverseAlignment?: boolean;
  /** What can be done in the selection sheet. */
  myPictureSheetOptions?: Pick<SelectionConfig, 'limit' | 'disabled' | 'title'>;
  /** Sends new pictures at once. Those that couldn't be sent are marked. */
  uploads?: TemporaryUploads;
  /** Sent with each of them: { client: 'promotion' }. */
  postParams?: Params;
  /** Gets all entries, deleted ones included, each time that the user leaves the selection sheet. */
  callback?: (pictures: PictureEntry[]) => void;
}

/**
 * The row of a form that shows its pictures like a hand of cards. A tap opens the sheet where they are chosen, or runs a
 * handler of the row's own.
 */
export class PictureLib extends TextFieldOption {
  override hasNarrow = true;
  viewConfig: StripConfig = {};
  private entries: PictureEntry[] = [];
  private readonly strip = document.createElement('div');
  private tiles: ItemIcon[] = [];
  private lockedUntil = 0;

  protected override initComponent(): void {
    this.handler ??= () => this.openSelection();
    super.initComponent();
    this.strip.className = 'x-picture-lib';
    this.strip.classList.toggle('reverse', Boolean(this.viewConfig.reverseAlignment));
    this.el.querySelector(':scope > .displayValue')?.replaceWith(this.strip);
    if (!this.label) this.el.ariaLabel = text('pictures');
    const { uploads } = this.viewConfig;
    if (uploads) this.listenTo(uploads, 'change', () => this.draw());
    this.draw();
  }

  /** The pictures that are there now. */
  getPictures(): PictureEntry[] {
    return this.entries.filter(isShown);
  }

  setPictures(pictures: PictureEntry[]): void {
    this.entries = pictures;
    this.draw();
  }

  /** Takes what a record holds, with the folder of its pictures: "kvi/cost/". */
  importPictures(pictures: string | readonly (StoredPicture | PictureEntry)[] | null | undefined, path: string): void {
    this.setPictures(toEntries(pictures, path));
  }

  private draw(): void {
    for (const tile of this.tiles) tile.destroy();
    const { limit = MOST_PICTURES, disabled } = this.viewConfig.myPictureSheetOptions ?? {};
    const pictures = this.getPictures();
    this.tiles = pictures.map(createTile);
    if (pictures.length < limit && !disabled && !this.disabled) this.tiles.push(createAddTile());
    this.strip.style.setProperty('--count', String(this.tiles.length));
    this.tiles.forEach((tile, index) => {
      // The first one lies on top.
      tile.el.style.zIndex = String(this.tiles.length - index);
      tile.render(this.strip);
    });
  }

  protected override runHandler(): void {
    if (now() < this.lockedUntil) return;
    this.lockedUntil = now() + TAP_LOCK;
    super.runHandler();
  }

  private openSelection(): void {
    this.removeClicked(true);
    // With a new one that can't be sent now, the entry can't be saved either until that is taken out.
    if (!App.config.hasConnection && !this.entries.some(({ status }) => status === 'new')) {
      alert({ ui: 'decline', title: text('offline.title'), msg: text('offline.picture.msg') });
      return;
    }
    const { myPictureSheetOptions, uploads, postParams, callback } = this.viewConfig;
    const viewConfig: SelectionConfig = {
      ...myPictureSheetOptions,
      pictures: this.entries,
      callback: (pictures) => {
        this.setPictures(pictures);
        uploads?.uploadPictures({ data: pictures, postParams });
        callback?.(pictures);
      },
    };
    openView('panelSheetPictureSelection', viewConfig);
  }

  override markRendered(): void {
    for (const tile of this.tiles) tile.markRendered();
    super.markRendered();
  }

  protected override onDestroy(): void {
    for (const tile of this.tiles) tile.destroy();
    super.onDestroy();
  }
}

function createTile(entry: PictureEntry): ItemIcon {
  const { selectImage } = entry;
  // What the service has, it has in small, too.
  const image = selectImage.source ? selectImage : selectImage.getSource('small');
  return ItemIcon.create({ image, size: TILE, centerImage: true, badgeText: hasFailed(entry) ? '!' : '' });
}

function createAddTile(): ItemIcon {
  const mask = getImageUrl('buttonUpload.png');
  return ItemIcon.create({ mask, size: TILE, cls: 'add' });
}
