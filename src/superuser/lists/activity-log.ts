/*
 * Lists the entries of a single user, chosen by the userCode in the view's configuration. Rows
 * pass through the store, which lets addDetails equip them with a swipe button before drawEntry
 * draws them. A tap then branches: the swipe button asks the service for the place of the IP and
 * opens a map, while an error opens its spot in a log file.
 */
import type { Code } from '../../base/code.ts';
import { type Markup, markup } from '../../base/markup.ts';
import { dispatch } from '../../base/registry.ts';
import { registerView } from '../../base/views.ts';
import { createPlaceInfo } from '../../components/map/day-range-map.ts';
import { openMap } from '../../components/map/open-map.ts';
import { formatDate, isToday } from '../../core/dates.ts';
import { device } from '../../core/device/device.ts';
import type { ActivityEntryRow, AppDataAnswer } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { getImageUrl, getUrl } from '../../core/urls.ts';
import { Position } from '../../model/location.ts';
import { PAGE, SERVER_ERROR } from '../reported-events.ts';
import { EntriesStore, type ModelUserActivityDetails } from './activity-entries.ts';
import { AdministratorList, type AdministratorListConfig, drawActivityRow, drawInfo } from './administrator-list.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelSearchUserActivity: ViewSearchUserActivity;
  }
}

type Entry = ModelUserActivityDetails['data'];

const CITY_ZOOM = 10;

/** What one user has done, the newest first. Errors lead to the service's log, and addresses to a map. */
export class ViewSearchUserActivity extends AdministratorList<ModelUserActivityDetails> {
  declare viewConfig: AdministratorListConfig & { userCode: Code };
  /**
   * The store calls addDetails for each row in prepare, so the swipe button is settled when the
   * rows arrive, not when they are drawn.
   */
  protected override readonly store = EntriesStore.create<EntriesStore>({ addDetails });
  protected override readonly title = text('superUser.userActivity');
  protected override readonly pageSize = 25;
  protected override readonly drawRow = drawEntry;

  protected override getSearchParams(): Record<string, unknown> {
    return { userCode: this.viewConfig.userCode };
  }

  protected override onItemtapAction(entry: Entry, button?: string): void {
    // The button's name is checked first, so the map also works for page entries. Tapped
    // elsewhere, a page entry does nothing, since only errors have a place in the log.
    if (button === 'location') this.showLocation(entry.IP);
    else if (entry.TYPE !== PAGE) device.openAddress(getLogAddress(entry));
  }

  private showLocation(ip: string): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'appData',
      params: { action: 'iplocation', ip, userCode: this.viewConfig.userCode },
      requestCnt: false,
      callbackFunction: (answer) => {
        const { success, ipData } = answer as AppDataAnswer;
        // The answer may come after the view was closed, and then no map may open over another
        // screen. A failed lookup ends here silently too.
        if (!success || !ipData || this.isDestroyed) return;
        const position = new Position(ipData.lat, ipData.lng);
        // Turns each field of the answer into a labelled line, lat and lng included.
        const info = createPlaceInfo(Object.entries(ipData).map(([label, value]) => ({ label, value })));
        openMap({ location: position, zoom: CITY_ZOOM, markers: [{ position, info }], hasHints: false });
      },
    });
  }
}

/** Nobody can look up an address that isn't known any more. */
function addDetails({ IP }: ActivityEntryRow): Pick<Entry, 'swipeConfig'> {
  if (!IP) return {};
  const icon = getImageUrl('Button_map.png');
  const button = {
    name: 'location',
    text: text('item.button.position'),
    icon,
    style: { background: 'rgb(248, 75, 28)' },
  };
  return { swipeConfig: [button] };
}

/** The place of an error in the service's log of its day. */
export function getLogAddress({ TYPE, CREATE_TIME: time, ID }: Pick<Entry, 'TYPE' | 'CREATE_TIME' | 'ID'>): string {
  const name = TYPE === SERVER_ERROR ? 'server' : 'client';
  // An entry from an earlier day gets an underscore, year, month and day in eight digits, and four
  // zeros. Today's entry, or one without a time, points to the name without a suffix.
  const day = time && !isToday(time) ? `_${formatDate(time, 'Ymd')}0000` : '';
  const service = new URL(getUrl('app/'), location.href);
  // The path climbs out of app/ to its neighbour server/, so the slash at the end of app/ matters:
  // without it, the address would start one level higher. The fragment E_ with the entry's ID,
  // such as E_17, leads to the error within the page.
  return new URL(`../server/common/bin/logger.php?f=${name}${day}.log#E_${ID}`, service).href;
}

function drawEntry({ TEXT, CREATE_TIME, TIME_BETWEEN, IP, INFO, swipeConfig }: Entry): Markup {
  return drawActivityRow({
    title: TEXT,
    time: CREATE_TIME,
    details: markup`${TIME_BETWEEN && `${TIME_BETWEEN}, `}IP: ${IP} ${drawInfo(INFO)}`,
    end: swipeConfig ? markup`<div class="ux-list-button ux-list-button-swipeIndicator"></div>` : '',
  });
}

registerView('panelSearchUserActivity', ViewSearchUserActivity);
