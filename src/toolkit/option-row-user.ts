import type { Code } from '../base/code.ts';
import { OptionRow } from './option-row.ts';

/** The item whose members are chosen. */
export interface SharedItem {
  getUserCodes(withInactive?: boolean, withMe?: boolean): Code[];
  getPicture(): string | null | undefined;
}

/** Options of the sheet that lists an item's members. */
export interface UserSheetOptions {
  title?: string;
  selectedItem?: Code | Code[];
  fixedSelected?: Code[];
  multiSelect?: boolean;
  hasAll?: boolean;
  hasMe?: boolean;
  hasMeFixed?: boolean;
  onlyActiveUsers?: boolean;
  disabled?: boolean;
  listCentered?: boolean;
  /** Text keys of the summary for the user alone, and for the user with others. */
  meSynonym?: [alone: string, withOthers: string];
  onListSelectionChanged?: (...args: never[]) => void;
}

/** The row that chooses members of an item and sums up who is chosen. Its value is the list of their codes. */
export class TextFieldOptionUser extends OptionRow {
  itemObject?: SharedItem;
  userSheetOptions: UserSheetOptions = {};
  /** Answers false to keep the sheet from opening. */
  onBeforeShow?: (row: this) => unknown;
  showValue = true;
  /** Called whenever a selection is set. */
  handler?: (userCodes: Code[], allSelected: boolean) => void;

  setUserSheetConfig(options: UserSheetOptions): void {
    this.userSheetOptions = { ...this.userSheetOptions, ...options };
  }

  setUserSelection(_userCodes: Code | Code[], _allSelected = false): void {}

  activeSelected(_userCodes: Code[]): boolean {
    return false;
  }
}
