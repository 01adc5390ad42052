import { type Code, sameCode } from '../base/code.ts';
import { register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import type { TemporaryUploads } from '../components/pictures/temporary-uploads.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import type { SendingForm } from '../core/returned-text.ts';
import type { CostData, CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import { type ClientAnswer, NOT_SENT } from '../net/request.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { toDeleteRequest, toSaveRequest } from './cost-request.ts';
import { sendOrKeep } from './kept-costs.ts';
import { showPayOff } from './pay-off-sheet.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerCosts: CostController;
  }
}

/** What the form is opened with for a cost that is there already. */
export interface EditedCost {
  data: Partial<CostData>;
  itemObject: Item;
}

interface SaveOptions {
  data: CostsDetailsModel;
  /** Of an entry that is there already. */
  changedFields?: readonly string[];
  /** The entry as the form showed it at first. */
  opened?: CostsDetailsModel;
  /** The form, and the pictures that it has sent already. */
  view: SendingForm & { readonly uploads: TemporaryUploads };
  callback: (answer: ClientAnswer) => void;
}

const FORM = 'panelItemCostsFormInterval';

/** The one way by which costs are entered, changed and deleted. */
class CostController {
  newForm({ item }: { item: Item }): void {
    openView(FORM, { itemObject: item, disabled: false }, { history: false });
  }

  /** Only whoever has paid can change the entry. */
  editForm({ config, history }: { config: { viewConfig: EditedCost }; history?: HistoryEntry }): void {
    const disabled = !sameCode(config.viewConfig.data.userCode, App.config.myUserCode);
    openView(FORM, { ...config.viewConfig, disabled }, { history: history ?? false });
  }

  /** Pictures that are still on their way arrive first. */
  save({ data, changedFields, opened, view, callback }: SaveOptions): void {
    if (checkDemo()) {
      callback(NOT_SENT);
      return;
    }
    view.uploads.waitForPictureUpload({
      callback: (changes) => sendOrKeep(toSaveRequest(data, changes, changedFields, opened), data.data, callback),
      onFailure: callback,
      form: view,
    });
  }

  /** Deletes the entry as it was when the form was opened. */
  remove({ data, callback }: Pick<SaveOptions, 'data' | 'callback'>): void {
    if (checkDemo()) callback(NOT_SENT);
    else sendOrKeep(toDeleteRequest(data), data.data, callback);
  }

  showPayOff({ itemCode }: { itemCode: Code }): void {
    showPayOff(itemCode);
  }
}

register('controllerCosts', new CostController());
