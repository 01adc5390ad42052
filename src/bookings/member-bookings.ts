/*
 * Lists the bookings of the member given in viewConfig, drawn from the point of view of that
 * member: hours and costs are his part, not those of the whole booking. The shared store
 * BookingsDetails feeds a MemberList, which uses isSharedBy to tell whom a booking concerns.
 * Changes to bookings mark that store first and then refill the list. Bookings can be added here
 * only if the member is the user himself.
 */
import type { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import type { Markup, MarkupValue } from '../base/markup.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { MemberList } from '../components/member-list.ts';
import { drawMemberRow, drawNote, getMemberPicture } from '../components/member-row.ts';
import { App } from '../core/app.ts';
import { formatDate, getSimpleTime } from '../core/dates.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelShares } from '../model/booking.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { BookingScreen } from './booking-screen.ts';
import { BookingsDetails } from './bookings-details.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemBookingsDetails: ViewItemBookingsDetails;
  }
}

/** The bookings of one member in a balance period, and those that he shares. */
export class ViewItemBookingsDetails extends BookingScreen {
  override layout = 'fit' as const;
  declare list: MemberList<ModelShares>;
  declare viewConfig: BookingScreen['viewConfig'] & { data: { userCode: Code }; fromPeriod?: Date };
  private addButton!: Button;

  private get userCode(): Code {
    return this.viewConfig.data.userCode;
  }

  private get isMine(): boolean {
    return sameCode(this.userCode, App.config.myUserCode);
  }

  protected override initComponent(): void {
    super.initComponent();
    this.addButton = createBarButton('buttonPlus.png', text('add.booking'), () => this.addBooking());
    // The button is created for everybody, but only the user's own list shows it, here and as the
    // action of the empty list. It has to exist before initComponentContent, which hands it on.
    this.addTitleBar(text('item.edit.bookings'), this.isMine && this.addButton);
    sendEventTracking({ page: 'itemBookingsDetails' });
  }

  override initComponentContent(): void {
    this.list = MemberList.create<MemberList<ModelShares>>({
      screen: this,
      store: BookingsDetails,
      concerns: isSharedBy,
      memory: 'vexa.com.app.config.bookingsDetails.selection',
      emptyText: text('item.booking.noBookings'),
      emptyAction: this.isMine ? this.addButton : undefined,
      itemTpl: (_data, booking) => drawRow(booking, this.userCode),
      open: (booking) => this.openBooking(booking),
    });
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
    // The list may not exist yet when bookings change, as only initComponentContent creates it,
    // and the screen may already be gone.
    if (!this.isGone) this.list?.fill();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.list.filter.showHints();
  }
}

/**
 * A booking without a split concerns nobody by this test, not even the member who made it.
 */
function isSharedBy({ data }: ModelShares, userCode: Code | undefined): boolean {
  return data.split?.some((code) => sameCode(code, userCode)) ?? false;
}

function drawRow(booking: ModelShares, listedUser: Code): Markup {
  const { userCode, fromDate, split, costsPer, splitExplaination } = booking.data;
  const from = fromDate as Date;
  // A missing or empty split counts as one person, which also keeps the division below from
  // dividing by zero. A booking of 6 hours with three codes in its split is written as 2 hours,
  // with a sign for 3 people.
  const sharers = split?.length || 1;
  // The costs are those of the listed member, not of whoever made the booking. Zero or unknown
  // costs are falsy, so the money sign is dropped below.
  const share = booking.hasStayedFree() ? 0 : splitExplaination?.split[listedUser]?.realCosts;
  const signs = [
    sharers > 1 && InlineInfo.getMarkup({ type: 'people', value: sharers }),
    costsPer && share && InlineInfo.getMarkup({ type: 'money', value: share }),
  ].filter(Boolean);
  return drawMemberRow({
    picture: getMemberPicture(userCode),
    title: `${getSimpleTime(from, { time: false })} ${formatDate(from, App.config.formatTime)}`,
    value: text('date.hour.short', [writeAmount(booking.getDurationInHours() / sharers)]),
    lines: [drawNote(booking.data, listedUser), signs.length > 0 && (signs as MarkupValue[])],
  });
}

registerView('panelItemBookingsDetails', ViewItemBookingsDetails);
