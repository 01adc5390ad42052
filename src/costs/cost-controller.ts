import { type Code, sameCode } from '../base/code.ts';
import { lookup, register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import type { TemporaryUploads } from '../components/pictures/temporary-uploads.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import type { SendingForm } from '../core/returned-text.ts';
import type { CostData, CostsDetailsModel } from '../model/cost.ts';
import type { Item } from '../model/item.ts';
import type { HistoryEntry } from '../shell/view-request.ts';
import { type CostRequest, toDeleteRequest, toSaveRequest } from './cost-request.ts';
import { isSavedOrKept, keep } from './kept-costs.ts';
import { showPayOff } from './pay-off-sheet.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerCosts: CostController;
  }
}

/** The form, as far as saving and deleting need it. */
export interface CostForm extends SendingForm {
  readonly uploads: TemporaryUploads;
  readonly isDestroyed: boolean;
  setSaving(on: boolean): void;
  setDeleting(on: boolean): void;
  leave(): void;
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
  view: CostForm;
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
  save({ data, changedFields, opened, view }: SaveOptions): void {
    if (checkDemo()) return;
    view.setSaving(true);
    view.uploads.waitForPictureUpload({
      callback: (changes) => this.sendOrKeep(data, toSaveRequest(data, changes, changedFields, opened), view),
      onFailure: () => view.setSaving(false),
      form: view,
    });
  }

  private sendOrKeep({ data }: CostsDetailsModel, request: CostRequest, view: CostForm): void {
    if (data.offlineId || !App.config.hasConnection) {
      const isKept = keep(request, data);
      if (view.isLeft) return;
      if (isKept) view.leave();
      else view.setSaving(false);
      return;
    }
    send(request, view, (isDone) => {
      view.setSaving(false);
      if (isDone) view.leave();
    });
  }

  /** Deletes the entry as it was when the form was opened. */
  remove({ data, view }: { data: CostsDetailsModel; view: CostForm }): void {
    if (checkDemo()) return;
    if (data.data.offlineId || !App.config.hasConnection) {
      if (keep(toDeleteRequest(data), data.data)) leaveDeleted(view);
      return;
    }
    view.setDeleting(true);
    send(toDeleteRequest(data), view, (isDone) => {
      view.setDeleting(false);
      if (isDone) leaveDeleted(view);
    });
  }

  showPayOff({ itemCode }: { itemCode: Code }): void {
    showPayOff(itemCode);
  }
}

function send(request: CostRequest, view: CostForm, onEnd: (isDone: boolean) => void): void {
  const repeat = (): void => {
    if (App.config.hasConnection) send(request, view, onEnd);
    else keep(request);
  };
  lookup('TreeStore').synchronize({
    url: 'itemCostsData',
    params: { ...request },
    isEntry: true,
    callbackFunction: (answer) => {
      const isDone = isSavedOrKept(answer, [request], { form: view, repeat });
      // Who has left the form meanwhile is somewhere else.
      if (!view.isDestroyed) onEnd(isDone);
    },
  });
}

/** The row that the list was left by isn't there any more. */
function leaveDeleted(view: CostForm): void {
  lookup('StoreViewHistory').clearScrollCache();
  view.leave();
}

register('controllerCosts', new CostController());
