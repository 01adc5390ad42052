import type { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import type { Markup, MarkupValue } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { MemberFilter } from '../components/member-filter.ts';
import { drawMemberRow, drawNote, getMemberPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { formatDate, getSimpleTime } from '../core/dates.ts';
import { formatMoney } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelShares } from '../model/booking.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { BookingScreen } from './booking-screen.ts';
import { BookingsDetails } from './bookings-details.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemBookingsDetails: ViewItemBookingsDetails;
  }
}

const PAGE_SIZE = 25;

/** The bookings of one member in a balance period, and those that he shares. */
export class ViewItemBookingsDetails extends BookingScreen {
  override layout = 'fit' as const;
  declare list: List<ModelShares>;
  declare viewConfig: BookingScreen['viewConfig'] & { data: { userCode: Code }; fromPeriod?: Date };
  private filter!: MemberFilter<ModelShares>;

  private get userCode(): Code {
    return this.viewConfig.data.userCode;
  }

  protected override initComponent(): void {
    super.initComponent();
    const addButton: Button = createBarButton('buttonPlus.png', text('add.booking'), () => this.onAddAction());
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: sameCode(this.userCode, App.config.myUserCode) ? [addButton] : [],
        titleTop: this.getItem().name,
        titleBottom: text('item.edit.bookings'),
      }),
    );
    sendEventTracking({ page: 'itemBookingsDetails' });
  }

  override initComponentContent(): void {
    this.filter = MemberFilter.create<MemberFilter<ModelShares>>({
      userCode: this.userCode,
      store: BookingsDetails,
      concerns: isSharedBy,
      memory: 'vexa.com.app.config.bookingsDetails.selection',
    });
    this.list = List.create<List<ModelShares>>({
      store: BookingsDetails,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('item.booking.noBookings'),
      deferEmptyText: false,
      itemTpl: (_data, booking) => drawRow(booking, this.userCode),
      topElement: this.filter,
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: PAGE_SIZE })],
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  // ---------------------------------------------------------------------------------------------- what is listed

  protected override onBookingsChanged(): void {
    BookingsDetails.setDataChanged();
    this.refreshList();
  }

  refreshList(): void {
    if (this.isGone || !this.list) return;
    this.filter.fill(this.getItem(), this.viewConfig);
  }

  // ---------------------------------------------------------------------------------------------------------- taps

  private onItemtapAction(index: number): void {
    const booking = BookingsDetails.getAt(index);
    if (!booking) return;
    this.setActiveElement(index, '', this.list.scroller);
    Object.assign(this.viewConfig.activeElement ?? {}, { activePage: BookingsDetails.activePage });
    this.openBooking(booking);
  }

  private onAddAction(): void {
    if (!this.canBook()) return;
    this.setActiveElement(null, '', this.list.scroller);
    lookup('StoreViewHistory').add(this.getHistory());
    dispatch({
      controller: 'controllerCalendarForm',
      action: 'showNewDateTimePicker',
      itemCode: this.getItem().itemCode,
    });
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.filter.showHints();
  }
}

function isSharedBy({ data }: ModelShares, userCode: Code | undefined): boolean {
  return data.split?.some((code) => sameCode(code, userCode)) ?? false;
}

function drawRow(booking: ModelShares, listedUser: Code): Markup {
  const { userCode, fromDate, split, costsPer, splitExplaination } = booking.data;
  const from = fromDate as Date;
  const sharers = split?.length || 1;
  const share = splitExplaination?.split[listedUser]?.realCosts;
  const signs = [
    sharers > 1 && InlineInfo.getMarkup({ type: 'people', value: sharers }),
    costsPer && share && InlineInfo.getMarkup({ type: 'money', value: share }),
  ].filter(Boolean);
  return drawMemberRow({
    picture: getMemberPicture(userCode),
    title: `${getSimpleTime(from, { time: false })} ${formatDate(from, App.config.formatTime)}`,
    value: text('date.hour.short', [formatMoney(booking.getDurationInHours() / sharers, 2, '.', ',')]),
    lines: [drawNote(booking.data, listedUser), signs.length > 0 && (signs as MarkupValue[])],
  });
}

registerView('panelItemBookingsDetails', ViewItemBookingsDetails);
