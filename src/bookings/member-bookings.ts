import './bookings-list.css';
import type { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Container } from '../base/container.ts';
import { type Markup, type MarkupValue, markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { InlineInfo } from '../components/inline-info.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { App } from '../core/app.ts';
import { formatDate, getSimpleTime } from '../core/dates.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { formatMoney } from '../core/numbers.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { prepareTextForPrinting, text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { ModelShares } from '../model/booking.ts';
import { createBackButton, createBarButton } from '../toolkit/bar-button.ts';
import { List } from '../toolkit/list.ts';
import { ListPagingPlugin } from '../toolkit/list-paging.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { BookingScreen } from './booking-screen.ts';
import { BookingsDetails } from './bookings-details.ts';

const SELECTION = 'vexa.com.app.config.bookingsDetails.selection';
const ALL = 1;
const PAGE_SIZE = 25;

type Choice = 'person' | 'me' | 'all';

/** The bookings of one member in a balance period, and those that he shares. */
export class ViewItemBookingsDetails extends BookingScreen {
  override layout = 'fit' as const;
  declare list: List<ModelShares>;
  declare viewConfig: BookingScreen['viewConfig'] & { data: { userCode: Code }; fromPeriod?: Date };
  private choices!: Container;
  /** The user may have scrolled on: as many bookings stay in the list. */
  private isFilled = false;
  private readonly buttons = new Map<Choice, ItemIcon>();

  private get userCode(): Code {
    return this.viewConfig.data.userCode;
  }

  private get isMine(): boolean {
    return sameCode(this.userCode, App.config.myUserCode);
  }

  private get userName(): string {
    return lookup('TreeStore').getUser(this.userCode)?.name ?? '';
  }

  protected override initComponent(): void {
    super.initComponent();
    const addButton: Button = createBarButton('buttonPlus.png', text('add.booking'), () => this.onAddAction());
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: this.isMine ? [addButton] : [],
        titleTop: this.getItem().name,
        titleBottom: text('item.edit.bookings'),
      }),
    );
    sendEventTracking({ page: 'itemBookingsDetails' });
  }

  override initComponentContent(): void {
    this.choices = this.createChoices();
    this.list = List.create<List<ModelShares>>({
      store: BookingsDetails,
      grouped: true,
      cls: 'ux-list ux-standard-list',
      emptyText: text('item.booking.noBookings'),
      deferEmptyText: false,
      itemTpl: (_data, booking) => drawRow(booking, this.userCode),
      topElement: this.choices,
      plugins: [new ListPagingPlugin({ autoPaging: true, showItems: PAGE_SIZE })],
    });
    this.list.addListener('itemtap', (_list, index) => this.onItemtapAction(index));
    this.add(this.list);
    this.refreshList();
    super.initComponentContent();
  }

  private createChoices(): Container {
    const create = (choice: Choice, label: string, image?: string): ItemIcon => {
      const icon = ItemIcon.create({
        cls: 'bookingsFilter',
        image,
        text: label,
        size: { width: 88, height: 76 },
        clickFunction: () => this.select(choice),
      });
      this.buttons.set(choice, icon);
      return icon;
    };
    const getPicture = (userCode?: Code): string =>
      lookup('TreeStore').getUser(userCode)?.getPicture() ?? getImageUrl('individual.png');
    const person = this.isMine ? [] : [create('person', this.userName, getPicture(this.userCode))];
    const me = create('me', text('me'), getPicture(App.config.myUserCode));
    const all = create('all', text('all'), getImageUrl('button_all.png'));
    return Container.create({ cls: 'bookingsFilters', items: [...person, me, all] });
  }

  // ---------------------------------------------------------------------------------------------- what is listed

  protected override onBookingsChanged(): void {
    BookingsDetails.setDataChanged();
    this.refreshList();
  }

  refreshList(): void {
    if (this.isGone || !this.list) return;
    const { fromPeriod, activeElement } = this.viewConfig;
    const position = activeElement ?? (this.isFilled ? { activePage: BookingsDetails.activePage } : null);
    // The filter is set below; what is shown again is looked for among all bookings.
    BookingsDetails.clearFilter(true, false);
    BookingsDetails.initData(this.getItem(), fromPeriod, position);
    this.isFilled = true;
    const isEmpty = BookingsDetails.getRawCount() === 0;
    this.choices.setVisible(!isEmpty, false);
    if (isEmpty) return;
    const isAll = Number(StoreLocalStorage.getItem(SELECTION) ?? 0) === ALL;
    this.select(isAll ? 'all' : this.isMine ? 'me' : 'person');
  }

  private select(choice: Choice): void {
    for (const [name, icon] of this.buttons) {
      icon.el.classList.toggle('selected', name === choice);
      icon.el.ariaPressed = String(name === choice);
    }
    BookingsDetails.changeFilter(this.getFilter(choice));
    StoreLocalStorage.setItem(SELECTION, choice === 'all' ? ALL : 0);
  }

  /** What the person has booked: everything, what the user shares, or also what he shares of others. */
  private getFilter(choice: Choice): (booking: ModelShares) => boolean {
    const { userCode, isMine } = this;
    const { myUserCode } = App.config;
    const isBooker = ({ data }: ModelShares): boolean => sameCode(data.userCode, userCode);
    if (choice === 'all') return (booking) => isBooker(booking) || isSharedBy(booking, userCode);
    if (choice === 'me' && !isMine) return (booking) => isBooker(booking) && isSharedBy(booking, myUserCode);
    return isBooker;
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

  // ---------------------------------------------------------------------------------------------------------- hints

  /** The buttons mean the same as above a member's costs, so that each hint comes once. */
  override onViewActivated(): void {
    super.onViewActivated();
    const { isMine } = this;
    const prefix = `item.costs.details.list.button.${isMine ? '' : 'foreign.'}`;
    const hints = [...this.buttons].map(([choice, showByEl], index): InstructionMessage => {
      const part = choice === 'person' ? '' : `${choice}.`;
      const write = (what: string): Markup => textMarkup(`${prefix}${part}info.${what}`, [this.userName]);
      return {
        instructionKey: `viewItemCostsDetails${isMine ? 'Me' : 'Foreign'}1${index + 1}`,
        title: { text: write('title') },
        text: write('text'),
        showByEl,
      };
    });
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: hints,
    });
  }
}

function isSharedBy({ data }: ModelShares, userCode: Code | undefined): boolean {
  return data.split?.some((code) => sameCode(code, userCode)) ?? false;
}

function drawRow(booking: ModelShares, listedUser: Code): Markup {
  const { userCode, fromDate, split, costsPer, splitExplaination } = booking.data;
  const from = fromDate as Date;
  const sharers = split?.length || 1;
  const hours = formatMoney(booking.getDurationInHours() / sharers, 2, '.', ',');
  const share = splitExplaination?.split[listedUser]?.realCosts;
  const picture = lookup('TreeStore').getUser(userCode)?.getPicture() ?? getImageUrl('individual.png');
  const signs = [
    sharers > 1 && InlineInfo.getMarkup({ type: 'people', value: sharers }),
    costsPer && share && InlineInfo.getMarkup({ type: 'money', value: share }),
  ].filter(Boolean);
  const lines = [drawInfo(booking, listedUser), signs.length > 0 && signs].filter(Boolean);
  return markup`<div class="ux-standard-list-item-wrapper">
    <div class="ux-standard-list-picture user"><img src="${picture}" alt="" loading="lazy"></div>
    <div class="ux-standard-list-content">
      <div class="ux-standard-list-line"><div class="ux-standard-list-title">${getSimpleTime(from, { time: false })} ${formatDate(from, App.config.formatTime)}</div>
        <div class="ux-standard-list-value">${text('date.hour.short', [hours])}</div></div>
      ${lines.map((line) => markup`<div class="ux-standard-list-line"><div class="ux-standard-list-text">${line as MarkupValue}</div></div>`)}
    </div><div class="option_narrow"></div></div>`;
}

/** The note, and whose booking it is when it isn't that of the listed person. */
function drawInfo({ data: { userCode, info } }: ModelShares, listedUser: Code): MarkupValue {
  const written = info && prepareTextForPrinting(info);
  if (sameCode(userCode, listedUser)) return written;
  const name = lookup('TreeStore').getUser(userCode)?.name ?? '';
  return markup`<b>${name}</b>${written && markup`: ${written}`}`;
}

registerView('panelItemBookingsDetails', ViewItemBookingsDetails);
