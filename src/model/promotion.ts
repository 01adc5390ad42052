import { booleanField, type DataOf, DataRecord, dateField, textField, valueField, wholeField } from '../base/record.ts';
import { Store } from '../base/store.ts';
import { parseDate } from '../core/dates.ts';
import type { PromotionLink, PromotionRow, PromotionType } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { ImageInput } from './image.ts';
import type { Position } from './location.ts';

export const AD = 1;
export const PROMOTED_ITEM = 2;

export const ACTIVE = 0;
export const DELETED = 1;
export const IN_REVIEW = 2;
export const PAUSED = 3;
export const DECLINED = 4;

export const NEW = -1;

/** Kilometres around its place in which a promotion can be shown. */
export const RADII = [5, 10, 25, 50, 100];
export const EVERYWHERE = 0;

const UNTRACKED = { persist: false };

const promotionFields = {
  /** -1: not saved yet. */
  promoCode: wholeField(UNTRACKED),
  userCode: wholeField(UNTRACKED),
  /** The middle of the area in which it is shown. */
  position: valueField<Position | ''>({ initial: '' }),
  /** Kilometres; 0: everywhere. */
  positionRadius: wholeField({ initial: 5 }),
  title: textField(),
  buttonText: textField(),
  buttonBGColor: textField(),
  buttonColor: textField(),
  buttonLink: textField(),
  pictureText: textField(),
  pictureTextStyle: valueField<string | null>({ persist: false, initial: null }),
  pictureTextColor: textField(),
  /** From whoever looks after the service. */
  message: textField(),
  /** The entries of the form's picture field or, of a stored promotion, the file's name. */
  picture: valueField<string | object[]>({ initial: '' }),
  /** The picture stands beside the text, and not behind it. */
  pictureFit: booleanField(UNTRACKED),
  plugin: textField(),
  link: valueField<PromotionLink | undefined>(UNTRACKED),
  status: wholeField(),
  modifyTime: dateField(parseDate, UNTRACKED),
  createTime: dateField(parseDate, UNTRACKED),
};

interface PromotionExtras {
  /** Above the text of an item. */
  pictureTextTitle?: string;
  /** What goes with the next save. */
  modifiedPictures?: object[];
  changedFields?: string[];
}

/** A promotion as its form has it. */
export class PromotionDetailsModel extends DataRecord<DataOf<typeof promotionFields> & PromotionExtras> {
  static override readonly fields = promotionFields;
  static override readonly required = ['title', 'picture', 'buttonText', 'buttonLink', 'position'];

  isNew(): boolean {
    return this.data.promoCode === NEW;
  }
}

/** A promotion as it is looked at: one without codes is a preview. */
export interface ShownPromotion {
  adCode?: number | string;
  adShowCode?: number | string;
  typeCode: PromotionType;
  itemCode?: number | string;
  /** A file name on the service, an address, or a picture. */
  reference?: ImageInput;
  link: PromotionLink;
}

export const AdHelper = {
  /** How a promotion will look, from what its form says. */
  compileLink(typeCode: PromotionType, { data }: PromotionDetailsModel, reference?: ImageInput): ShownPromotion {
    const link: PromotionLink = {
      reference: { fit: data.pictureFit },
      text: { value: data.pictureText },
      click: { target: data.buttonLink },
    };
    if (typeCode === AD) {
      link.text!.color = data.pictureTextColor;
      link.click!.button = { color: data.buttonColor, bgColor: data.buttonBGColor, text: data.buttonText };
    }
    if (data.pictureTextTitle) link.text!.title = data.pictureTextTitle;
    if (data.pictureTextStyle) link.text!.style = data.pictureTextStyle;
    if (data.plugin) link.plugin = data.plugin;
    return { typeCode, reference, link };
  },
};

const rowFields = {
  AD_CD: wholeField(),
  TYPE_CD: wholeField(),
  AD_SHOWED: wholeField(),
  AD_TAPPED: wholeField(),
  USER_CD: wholeField(),
  ITEM_CD: wholeField(),
  ITEM_NAME: textField(),
  TITLE: textField(),
  LOCATION: textField(),
  REFERENCE: textField(),
  LINK: textField(),
  STATUS_CD: wholeField(),
  LAST_SHOWED: dateField(parseDate),
  CREATE_TIME: dateField(parseDate),
  MODIFY_TIME: dateField(parseDate),
  /** A digit for the group, "_", and the time of the last showing as the service writes it. */
  sorter: textField(),
};

type RowExtras = Partial<Pick<PromotionRow, 'WISH' | 'MESSAGE' | 'RADIUS' | 'ITEM_DESCRIPTION'>> & {
  /** Stands for making something new. */
  isTitleEl?: boolean;
};

/** A row of the list: a promotion, an item that everybody can find, or the invitation to make one. */
export class ModelPromotionList extends DataRecord<DataOf<typeof rowFields> & RowExtras> {
  static override readonly fields = rowFields;
}

const GROUPS: Record<string, string> = { 2: 'promo.list.promo.title', 0: 'app.wishlist.wishItem' };

export class PromotionListStore extends Store<ModelPromotionList> {
  override model = ModelPromotionList;
  override sorters = [{ property: 'sorter', direction: 'DESC' as const }];
  override filterOnLoad = false;

  override getGroupString({ data }: ModelPromotionList): string {
    return text(GROUPS[data.sorter.split('_')[0]!] ?? 'promo.list.public.title');
  }

  getCountActivePromotions(): number {
    return this.loaded.filter(({ data }) => !data.isTitleEl && data.TYPE_CD === AD && data.STATUS_CD === ACTIVE).length;
  }
}
