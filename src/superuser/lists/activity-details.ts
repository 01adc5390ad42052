/*
 * Shows the latest doings of all users in one list and registers it as a view. The base class
 * sends the search and hands the rows to the store, whose prepared entries drawEntry turns into
 * markup. A tap leads to the profile behind an entry.
 */
import { type Markup, markup } from '../../base/markup.ts';
import { registerView } from '../../base/views.ts';
import { text } from '../../core/texts.ts';
import { showProfile } from '../../shell/open-profile.ts';
import { EntriesStore, type ModelUserActivityDetails } from './activity-entries.ts';
import { AdministratorList, drawActivityRow, drawInfo, drawUserPicture } from './administrator-list.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelActivity: ViewActivity;
  }
}

type Entry = ModelUserActivityDetails['data'];

/** A public registry that tells whose an address is, and where. */
const ADDRESS_PAGE = 'https://stat.ripe.net/resource/';

/** What everybody has done lately. */
export class ViewActivity extends AdministratorList<ModelUserActivityDetails> {
  protected override readonly store = EntriesStore.create<EntriesStore>();
  protected override readonly title = text('superUser.analytics');
  protected override readonly drawRow = drawEntry;

  /**
   * Replaces the base's users parameter, so only the store's mode is sent and nothing narrows the
   * answer.
   */
  protected override getSearchParams(): Record<string, unknown> {
    return {};
  }

  /** Visitors have no profile. */
  protected override onItemtapAction({ USER_CD }: Entry): void {
    if (USER_CD) showProfile(USER_CD);
  }
}

function drawEntry(entry: Entry): Markup {
  const { TEXT, TIME_BETWEEN, IP, INFO, USER_CD } = entry;
  const page = ADDRESS_PAGE + encodeURIComponent(IP);
  // An empty IP stays an empty string here, so no link to the bare registry page is drawn.
  const address = IP && markup`<a href="${page}" target="_blank" rel="noopener noreferrer">${IP}</a>`;
  // For a user, end stays undefined and the default arrow appears; the empty string for visitors
  // suppresses it, because drawActivityRow falls back with ??.
  return drawActivityRow({
    picture: drawUserPicture(entry),
    title: entry.USER_NAME || text('superUser.visitor'),
    time: entry.CREATE_TIME,
    details: markup`${TEXT}: ${TIME_BETWEEN && `${TIME_BETWEEN}, `}IP: ${address} ${drawInfo(INFO)}`,
    end: USER_CD ? undefined : '',
  });
}

registerView('panelActivity', ViewActivity);
