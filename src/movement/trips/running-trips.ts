/*
 * Shows the given trips as a list in a message box, with picture, name and distance of each item,
 * and hands the chosen item to the callback. Only a tap on a row runs it: the cancel button has no
 * callback here, so a caller hears nothing when the user backs out.
 */
import './running-trips.css';
import { markup } from '../../base/markup.ts';
import { DataRecord } from '../../base/record.ts';
import { dispatch } from '../../base/registry.ts';
import { Store } from '../../base/store.ts';
import { drawItemPicture } from '../../components/member-row.ts';
import { text } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { writeMetres } from '../../model/item-prices.ts';

class TripModel extends DataRecord<{ item: Item; distance: number }> {}

/** Lets the user choose one of the trips that are recorded here. */
export function chooseTrip(trips: { item: Item; distance: number }[], onChosen: (item: Item) => void): void {
  // Filled once from what the caller passes, so the list shows the distances of that moment and
  // doesn't follow the trips.
  const store = Store.create<Store<TripModel>>({ model: TripModel });
  store.add(...trips);
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: text('item.tracking.record.overview.message.title') },
      cls: 'runningTrips',
      hideOnMaskTap: false,
      list: {
        store,
        // The box goes at once and before onChosen runs, so that it isn't in the way of what the
        // callback may show.
        onListTap: (panel: { hide(atOnce: boolean): void }, { data }: TripModel) => {
          panel.hide(true);
          onChosen(data.item);
        },
        itemTpl: ({ item, distance }: TripModel['data']) => markup`<div class="ux-standard-list-item-wrapper">
          ${drawItemPicture(item.getPicture(), item.name)}
          <div class="ux-standard-list-content"><div class="ux-standard-list-line">
            <div class="ux-standard-list-title">${item.name}</div>
            <div class="ux-standard-list-value">${writeMetres(item, distance)}</div>
          </div></div></div>`,
      },
      buttonConfig: { text: text('cancel') },
    },
  });
}
