import { type Code, sameCode } from '../base/code.ts';
import { lookup } from '../base/registry.ts';
import { openView, type ViewConfigOf } from '../base/views.ts';
import { App } from '../core/app.ts';
import { EVERYBODY } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { User } from '../model/user.ts';
import { OptionRow } from './option-row.ts';
import type { RowImage } from './row-image.ts';

/** The item whose members are chosen, as far as the row needs it. */
export interface SharingItem {
  getUserCodes(withoutMe?: boolean, onlyAccepted?: boolean): Code[];
  getPicture(): string | null | undefined;
}

/** What the sheet that lists an item's members is told. */
export interface UserSheetOptions {
  title?: string;
  itemObject?: SharingItem;
  selectedItem?: Code | Code[];
  /** Chosen for good. */
  fixedSelected?: Code[];
  multiSelect?: boolean;
  hasAll?: boolean;
  hasMe?: boolean;
  hasMeFixed?: boolean;
  onlyActiveUsers?: boolean;
  onlyMembers?: boolean;
  disabled?: boolean;
  listCentered?: boolean;
  /** false: it answers user codes, not records. */
  returnModel?: false;
  /** Text keys of the summary for the user alone, and for the user with others. */
  meSynonym?: [alone: string, withOthers: string];
  callback?: (userCodes: Code[], allSelected: boolean) => void;
  // biome-ignore lint/suspicious/noExplicitAny: the sheet above this floor says what it hands over
  onListSelectionChanged?: (...args: any[]) => void;
}

/** Stands for nobody in a selection, as `EVERYBODY` does for all who are active. */
const NOBODY = 0;

/** The row that chooses members of an item and sums up who is chosen. Its value is the list of their codes. */
export class TextFieldOptionUser extends OptionRow {
  override autoRemoveClick = true;
  itemObject?: SharingItem;
  userSheetOptions: UserSheetOptions = {};
  /** Answers false to keep the sheet from opening. */
  onBeforeShow?: (row: this) => unknown;
  /** false: only the picture says who is chosen. */
  showValue = true;
  /** What the row says. */
  isEverybody = false;
  /** Hears of every selection, also of one that a screen sets. */
  handler?: (userCodes: Code[], allSelected: boolean) => void;

  protected override initComponent(): void {
    super.initComponent();
    this.setUserSheetConfig({ meSynonym: ['toYou', 'toYouAnd'], ...this.userSheetOptions });
  }

  setUserSheetConfig(options: UserSheetOptions): void {
    this.userSheetOptions = {
      ...this.userSheetOptions,
      ...options,
      itemObject: this.itemObject,
      returnModel: false,
      callback: (userCodes, allSelected) => {
        if (this.isUsable()) this.setUserSelection(userCodes, allSelected);
      },
    };
  }

  protected override hasHandler(): boolean {
    return true;
  }

  protected override runHandler(): void {
    if (!this.isUsable() || this.onBeforeShow?.(this) === false) return;
    this.userSheetOptions.selectedItem = this.getValue();
    openView('panelSheetUserSelection', this.userSheetOptions as ViewConfigOf<'panelSheetUserSelection'>);
  }

  override getValue(): Code[] {
    return Array.isArray(this.hiddenValue) ? this.hiddenValue : [];
  }

  setUserSelection(selection: Code | Code[], allSelected = false): void {
    const given = Array.isArray(selection) ? selection : [selection];
    const [only] = given.length === 1 ? given : [];
    const userCodes = only === EVERYBODY ? this.getActiveUsers() : given.filter(() => only !== NOBODY);
    this.isEverybody = only === EVERYBODY || (userCodes.length > 1 && this.activeSelected(userCodes));
    const { summary, image } = this.describe(userCodes);
    if (image !== undefined) this.drawImage(image);
    this.setValue(this.showValue ? summary : '', userCodes);
    this.handler?.(userCodes, allSelected);
  }

  private getActiveUsers(): Code[] {
    return this.itemObject?.getUserCodes(false, true) ?? [];
  }

  /** Without an image, the row keeps the one that it has; an empty one takes it away. */
  private describe(userCodes: Code[]): { summary: string; image?: RowImage | '' } {
    if (this.isEverybody) {
      const img = this.itemObject?.getPicture();
      return { summary: text('all.active'), image: img ? { img } : getGroupImage() };
    }
    if (userCodes.length === 0) return { summary: text('item.costs.form.costsType.paymentTo.choose') };
    const { myUserCode } = App.config;
    const [alone, withOthers] = this.userSheetOptions.meSynonym ?? ['toYou', 'toYouAnd'];
    const others = userCodes.filter((code) => !sameCode(code, myUserCode));
    const hasMe = others.length < userCodes.length;
    const user = findUser(others[0] ?? myUserCode);
    const name = user?.name ?? '';
    if (userCodes.length === 1) {
      return { summary: hasMe ? text(alone) : name, image: user ? { img: user.getPicture(), cls: 'user' } : '' };
    }
    const summary = others.length === 1 ? name : text('xPerson', [others.length]);
    return { summary: hasMe ? text(withOthers, [summary]) : summary, image: getGroupImage() };
  }

  /** Whether these are exactly the item's active members. */
  activeSelected(userCodes: Code[]): boolean {
    const sort = (codes: Code[]): string => codes.map(String).sort().join();
    return sort(userCodes) === sort(this.getActiveUsers());
  }
}

function getGroupImage(): RowImage {
  return { img: getImageUrl('Button_users_empty.png'), mask: true };
}

function findUser(userCode: Code | undefined): User | undefined {
  return lookup('TreeStore').getUser(userCode) as User | undefined;
}
