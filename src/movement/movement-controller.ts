import { type Code, sameCode } from '../base/code.ts';
import { lookup, register } from '../base/registry.ts';
import { openView, type ViewConfigOf } from '../base/views.ts';
import { openMap } from '../components/map/open-map.ts';
import { requestTrack } from '../components/map/track-request.ts';
import { App } from '../core/app.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { watchScreen } from '../core/watch-screen.ts';
import type { Item } from '../model/item.ts';
import type { MovementData, MovementDetailsModel } from '../model/movement.ts';
import { type ClientAnswer, NOT_SENT, type Params } from '../net/request.ts';
import type { HistoryEntry } from '../shell/view-request.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerMovement: MovementController;
  }
}

/** What the form is opened with for a trip that is there already. */
interface EditedMovement {
  data: Partial<MovementData>;
  itemObject: Item;
}

interface SaveOptions {
  data: MovementDetailsModel;
  /** What the item's meter shows, where the distance was read from it. */
  reading?: number;
  /** What is sent again under the same one isn't carried out twice. */
  insertId?: string;
  /** Of an entry that is there already. */
  changedFields?: readonly string[];
  callback: (answer: ClientAnswer) => void;
}

interface ShownTrip {
  itemCode: Code;
  movementCode?: Code;
  /** Runs when the service has answered. */
  callback?: () => void;
}

/** The one way by which trips and motor hours are entered, changed and deleted. */
class MovementController {
  newForm({ item }: { item: Item }): void {
    showForm({ itemObject: item, disabled: false });
  }

  /** Only whoever has entered a trip can change it. */
  editForm({ config, history }: { config: { viewConfig: EditedMovement }; history?: HistoryEntry }): void {
    const { viewConfig } = config;
    const disabled = !sameCode(viewConfig.data.userCode, App.config.myUserCode);
    showForm({ ...viewConfig, disabled }, history);
  }

  save({ data, reading, insertId, changedFields, callback }: SaveOptions): void {
    if (checkDemo()) {
      callback(NOT_SENT);
      return;
    }
    const { distance, costsPer, splitReceiver, split, itemCode, info, movementCode } = data.data;
    const params: Params = {
      distance,
      costsPer,
      splitReceiver: JSON.stringify(splitReceiver),
      split: JSON.stringify(split),
      itemCode,
      info,
      serverTimeDiff: App.config.serverTimeDiff,
      insertId,
      ...(data.isNew()
        ? { action: 'insert' }
        : { action: 'update', movementCode, changedFields: JSON.stringify(changedFields) }),
      ...(reading !== undefined && { counterChange: 1, reading }),
    };
    send(params, callback);
  }

  /** Deletes the trip as it was when the form was opened. */
  remove({ data, callback }: Pick<SaveOptions, 'data' | 'callback'>): void {
    const { distance, itemCode, info, split, movementCode } = data.data;
    const params = { action: 'delete', distance, itemCode, info, split: JSON.stringify(split), movementCode };
    send(params, callback);
  }

  /** Shows on the map where a trip went, or how far it is by now. */
  showTrack({ itemCode, movementCode, callback }: ShownTrip): void {
    const isThere = watchScreen();
    requestTrack({ itemCode, movementCode }, (track) => {
      callback?.();
      const itemObject = lookup('TreeStore').getItem(itemCode);
      if (track && itemObject && isThere()) openMap({ track, itemObject });
    });
  }
}

function showForm(viewConfig: ViewConfigOf<'panelItemMovementForm'>, history?: HistoryEntry): void {
  openView('panelItemMovementForm', viewConfig, { history: history ?? false });
}

function send(params: Params, callbackFunction: SaveOptions['callback']): void {
  lookup('TreeStore').synchronize({ url: 'itemMovementData', params, isEntry: true, callbackFunction });
}

register('controllerMovement', new MovementController());
