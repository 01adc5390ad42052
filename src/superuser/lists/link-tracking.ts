import type { Code } from '../../base/code.ts';
import type { Markup } from '../../base/markup.ts';
import { type DataOf, DataRecord, dateField, wholeField } from '../../base/record.ts';
import { dispatch } from '../../base/registry.ts';
import { openViewByName, registerView } from '../../base/views.ts';
import { askFirst } from '../../components/ask-first.ts';
import { createPlaceInfo, showDayRangeMap } from '../../components/map/day-range-map.ts';
import type { PlaceMarker } from '../../components/map/places-map.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { formatDate, getTomorrow, parseDate, startOfDay } from '../../core/dates.ts';
import { DELETE_LINK, type LinkAnswer, type LinkPlace, type LinkRow, RESET_LINK } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { Position } from '../../model/location.ts';
import type { Params, RequestCallback } from '../../net/request.ts';
import { showProfile } from '../../shell/open-profile.ts';
import type { OptionSheetButton } from '../../shell/option-sheet.ts';
import { ActivityStore } from './activity-store.ts';
import { AdministratorList, drawActivityRow, getNewMark } from './administrator-list.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelLinking: ViewLinking;
  }
}

const fields = { USER_CD: wholeField(), LAST_ACTIVITY: dateField(parseDate) };

class ModelLink extends DataRecord<DataOf<typeof fields> & Omit<LinkRow, keyof typeof fields> & { NEW: string }> {
  static override readonly fields = fields;
}

type Row = ModelLink['data'];

interface Place extends LinkPlace {
  time: Date;
}

/** The links that users have shared, and what became of them. */
export class ViewLinking extends AdministratorList<ModelLink> {
  protected override readonly store = ActivityStore.create<ActivityStore<ModelLink>>({
    model: ModelLink,
    mode: 'linking',
    prepare: (rows) => (rows as LinkRow[]).map((row) => ({ ...row, NEW: getNewMark(row.CREATE_TIME) })),
  });
  protected override readonly title = text('superUser.linking');
  protected override readonly drawRow = drawLink;

  protected override onItemtapAction(row: Row): void {
    const deselect = (): void => this.list.getSelectionModel().deselectAll();
    const config = { cancel: true, elements: this.createOptions(row), onCancelAction: deselect };
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
  }

  private createOptions(row: Row): OptionSheetButton[] {
    const { LINK_TRACKING_CD: code, ITEM_CD: itemCode, USER_CD: userCode } = row;
    const options: OptionSheetButton[] = [
      {
        text: text('deleteEntry'),
        ui: 'decline',
        handler: () => this.askToChange(code, DELETE_LINK, text('delete.entry')),
      },
      {
        text: text('item.edit.balance.title'),
        ui: 'decline',
        handler: () => this.askToChange(code, RESET_LINK, text('superUser.resetLink')),
      },
    ];
    if (itemCode) {
      const showItem = (): void => openViewByName('panelItemPreview', { itemCode }, { showRendered: false });
      options.push({ text: text('superUser.showItem'), handler: showItem });
    }
    if (userCode) options.push({ text: text('superUser.showUser'), handler: () => showProfile(userCode) });
    options.push({ text: text('promo.list.show.positions'), handler: () => this.showLocations(code) });
    return options;
  }

  private askToChange(code: Code, status: number, question: string): void {
    askFirst(question, () =>
      send({ action: 'changeStatus', status, code }, ({ success }) => {
        if (success && !this.isDestroyed) this.search();
      }),
    );
  }

  private showLocations(code: Code): void {
    send({ action: 'locations', code }, (answer) => {
      const { success, locations = [] } = answer as LinkAnswer;
      if (!success || this.isDestroyed) return;
      const places = locations.map((place) => ({ ...place, time: parseDate(place.LAST_ACTIVITY)! }));
      const [first] = places;
      if (!first) {
        alert({ title: text('promo.list.reporting.title'), msg: text('no.data.text') });
        return;
      }
      showDayRangeMap({
        firstDay: first.time,
        markers: places.map(toMarker),
        // Whole days, whenever they begin on the slider.
        getMarkers: (from, to) =>
          places.filter(({ time }) => time >= startOfDay(from) && time < getTomorrow(to)).map(toMarker),
      });
    });
  }
}

function toMarker({ LAT, LNG, TITLE, SHOW_TIME, time }: Place): PlaceMarker {
  const lines = [{ label: SHOW_TIME ? 'SHOW_TIME' : 'VIEW_TIME', value: formatDate(time, App.config.formatDateTime) }];
  if (TITLE) lines.unshift({ label: 'Promotion', value: TITLE });
  return { position: new Position(LAT, LNG), info: createPlaceInfo(lines) };
}

function send(params: Params, callbackFunction: RequestCallback): void {
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'bin/link',
    commonUrl: true,
    requestCnt: false,
    params,
    callbackFunction,
  });
}

function getKind({ ITEM_CD, AD_SHOW_CD, USER_CD }: Row): string {
  if (ITEM_CD) return 'Item';
  if (AD_SHOW_CD) return 'Ad';
  return USER_CD ? 'User Custom' : 'Custom';
}

function drawLink(link: Row): Markup {
  const { NEW, SHOWED, VIEWED, CREATE_TIME, TRACKING_ID, LINK_TRACKING_CD, TRACKING_INFO } = link;
  const created = parseDate(CREATE_TIME);
  return drawActivityRow({
    title: `${NEW} ${getKind(link)} S:${SHOWED} V:${VIEWED}`,
    time: link.LAST_ACTIVITY,
    details: `${created && formatDate(created, App.config.formatDateTime)} ${TRACKING_ID} (${LINK_TRACKING_CD}) ${TRACKING_INFO}`,
  });
}

registerView('panelLinking', ViewLinking);
