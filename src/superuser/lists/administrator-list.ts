import './administrator-list.css';
import { now } from '../../base/clock.ts';
import { type Code, sameCode } from '../../base/code.ts';
import { type Markup, type MarkupValue, markup } from '../../base/markup.ts';
import type { ViewConfig } from '../../base/panel-lifecycle.ts';
import type { AnyRecord } from '../../base/record.ts';
import { dispatch } from '../../base/registry.ts';
import { drawPersonPicture } from '../../components/member-row.ts';
import { getSimpleTime, isWithinLastHour, parseDate } from '../../core/dates.ts';
import type { SearchAnswer } from '../../core/protocol.ts';
import { text } from '../../core/texts.ts';
import { User } from '../../model/user.ts';
import { createBackButton, createBarButton } from '../../toolkit/bar-button.ts';
import { List } from '../../toolkit/list.ts';
import { ListPagingPlugin } from '../../toolkit/list-paging.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import { LONGEST } from '../service-answers.ts';
import type { ActivityStore } from './activity-store.ts';

export interface AdministratorListConfig extends ViewConfig {
  /** Codes, as JSON: only what concerns these users. */
  users?: string;
  /** The item whose users these are. */
  itemCode?: Code;
}

/** A list for those who look after the service: it asks once by itself, and then whenever the user wants it. */
export abstract class AdministratorList<R extends AnyRecord> extends Panel {
  override layout = 'fit' as const;
  override autoRemoveWaiting = false;
  override viewConfig: AdministratorListConfig = {};
  declare list: List<R>;
  protected abstract readonly store: ActivityStore<R>;
  protected abstract readonly title: string;
  protected abstract readonly drawRow: (data: R['data']) => Markup;
  /** As many as the service tells at once. */
  protected readonly pageSize: number = 100;
  protected readonly listConfig: Partial<List<R>> = {};
  private readonly refreshButton = createBarButton('refresh.png', text('refresh'), () => this.search());
  private hasSearched = false;

  /** What is asked for, beside the mode of the store. */
  protected getSearchParams(): Record<string, unknown> {
    return { users: this.viewConfig.users ?? '' };
  }

  /** With the name of the button, when one in the row was tapped. */
  protected abstract onItemtapAction(row: R['data'], button?: string): void;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.refreshButton],
        titleBottom: this.title,
      }),
    );
  }

  override initComponentContent(): void {
    this.store.clearFilter(true);
    this.list = List.create<List<R>>({
      store: this.store,
      cls: 'ux-list ux-standard-list activityList',
      itemTpl: this.drawRow,
      plugins: [new ListPagingPlugin({ showItems: this.pageSize })],
      ...this.listConfig,
    });
    this.list.addListener('itemtap', (_list, index, _row, _event, button) => {
      const record = this.store.getAt(index);
      if (!record) return;
      // The way back leads to this row.
      this.setActiveElement(index, '', this.list.scroller);
      this.onItemtapAction(record.data, button);
    });
    this.add(this.list);
    super.initComponentContent();
  }

  override onViewReady(): void {
    super.onViewReady();
    const isOther = !sameCode(this.store.itemCode, this.viewConfig.itemCode);
    if (!this.hasSearched && (this.store.getTotalCount() === 0 || isOther)) this.search();
    else this.setWaiting(false);
  }

  search(): void {
    const { store } = this;
    if (!this.hasSearched) this.setWaiting(true);
    this.refreshButton.setTurning(true);
    // Pages of the search before this one come too late from now on.
    store.activeSearchValue = String(now());
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'search',
      timeout: LONGEST,
      params: { mode: store.mode, ...this.getSearchParams() },
      callbackFunction: (answer) => {
        // Also after a log-out: what is told here is for nobody else.
        if (!this.isDestroyed) this.onSearched(answer as SearchAnswer);
      },
    });
  }

  private onSearched({ success, object }: SearchAnswer): void {
    this.refreshButton.setTurning(false);
    if (success && object) {
      this.list.emptyText = text('no.items.found');
      this.list.scroller.scrollTo({ y: 0 }, true);
      this.store.itemCode = this.viewConfig.itemCode;
      this.store.loadFirstPage(object.searchResults, object.hasMore);
    } else this.list.setEmptyText(text('general.server.error.text'));
    this.hasSearched = true;
    this.setWaiting(false);
  }
}

/** Marks what is less than a day old. */
export function getNewMark(createTime: string): string {
  const time = parseDate(createTime);
  return time && isWithinLastHour(time, 24) ? '⭐️' : '';
}

interface RowParts {
  picture?: Markup;
  title: MarkupValue;
  time?: Date;
  /** Below the title. */
  details: MarkupValue;
  /** What stands at the right end: an arrow, unless something else does. */
  end?: MarkupValue;
}

export function drawActivityRow({ picture, title, time, details, end }: RowParts): Markup {
  return markup`<div class="ux-standard-list-item-wrapper">${picture}
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${title}</div>
        <div class="ux-standard-list-time">${time && getSimpleTime(time, { yesterdayTime: true })}</div></div>
      <div class="ux-standard-list-line"><div class="ux-standard-list-text">${details}</div></div>
    </div>${end ?? markup`<div class="option_narrow"></div>`}</div>`;
}

/** Of an error, which may be a whole page, the beginning has to do. */
export function drawInfo(info: string): Markup {
  return markup`<div class="activityInfo">${info}</div>`;
}

interface PicturedUser {
  USER_CD: Code;
  USER_NAME: string;
  PICTURE_REFERENCE: string;
}

export function drawUserPicture({ USER_CD, USER_NAME, PICTURE_REFERENCE }: PicturedUser): Markup {
  const image = new User(USER_CD, USER_NAME, PICTURE_REFERENCE).getPicture();
  return drawPersonPicture(image);
}
