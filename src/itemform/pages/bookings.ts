/*
 * Builds the booking page of the item form and registers it under its view name. Switches work on
 * this.item, the copy being edited, while blocked times and the check list are read from
 * viewConfig.originalItem. Content is built first and enabled or disabled afterwards, because
 * enableDetails and enableCheckList use rows that the create methods have stored in fields. Most
 * switches only change the copy; the one for automatic closing also calls saveFn where the form
 * supplies it.
 */
import { dispatch, lookup } from '../../base/registry.ts';
import { openView, registerView } from '../../base/views.ts';
import { alert } from '../../core/alert.ts';
import { clone } from '../../core/helpers.ts';
import { getStartOptions } from '../../core/local-config.ts';
import type { CheckList } from '../../core/protocol.ts';
import { MandantConfig } from '../../core/tenant.ts';
import { countText, text } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { type OptionRow, TextFieldOption } from '../../toolkit/option-row.ts';
import { PageHeader } from './page-header.ts';
import { ItemSettingsPage } from './settings-page.ts';

/**
 * Ties the view name to its class for the type checker. The key has to match the name given to
 * registerView at the end.
 */
declare module '../../base/views.ts' {
  interface Views {
    panelItemFormBookings: ViewItemFormBookings;
  }
}

/** Whether and how an item can be booked, and what has to be done at the end of a booking. */
export class ViewItemFormBookings extends ItemSettingsPage {
  override cls = 'formPage kv-kind-booking';
  protected override readonly page = 'itemFormBookings';
  /** What only matters while the item can be booked. */
  private details: (OptionRow | FieldSet)[] = [];
  /**
   * Both rows are set in createClosing, so nothing may use them before it has run.
   */
  private autoClose!: OptionRow;
  private checkList!: TextFieldOption;

  protected override getTitle(): string {
    return text('item.edit.bookings');
  }

  override initComponentContent(): void {
    const closing = this.createClosing();
    const rows = this.createDetails();
    this.details = [...rows, closing];
    // This switch stays out of details. If it were disabled along with them, bookings that are off
    // could not be turned on again.
    const bookings = this.createSwitch('hasBookings', 'item.edit.bookings', {
      hidden: !MandantConfig.getConfigValue('canBookingBeChanged'),
      // enableDetails reads the item, not an argument, so it relies on the switch having written
      // its new value by then.
      onChange: () => this.enableDetails(),
    });
    this.add(
      PageHeader.create({ icon: 'Button_kv_calendar.png', info: text('item.edit.booking.info') }),
      FieldSet.create({ items: [bookings, ...rows] }),
      closing,
    );
    // The switches report changes only, so the state at opening is set by hand. enableCheckList is
    // called directly and not through saveAutoClose, because opening the page must not save
    // anything.
    this.enableDetails();
    this.enableCheckList();
    super.initComponentContent();
  }

  /**
   * Rows between the main switch and the closing set. The 24h switch shows only while the tenant's
   * value is null; a tenant value of 0 or 1 hides it alike.
   */
  private createDetails(): OptionRow[] {
    return [
      this.createSwitch('hasBookingsRepeat', 'item.form.shares.toggle.repeat', {
        hidden: !MandantConfig.getConfigValue('canBookingRepeatBeChanged'),
      }),
      this.createSwitch('isBooking24h', 'item.bookings.24h', {
        cls: 'fieldBooking24h',
        hidden: MandantConfig.getConfigValue('isBooking24h', true) !== null,
      }),
      this.createSwitch('hasBookingApproval', 'item.bookings.bookingApproval', { hidden: !getStartOptions().dev }),
      TextFieldOption.create({
        id: 'toggleBlockedBookings',
        label: text('item.bookings.bockedBookings'),
        value: this.countBlockedTimes(),
        hasNarrow: true,
        autoRemoveClick: true,
        hidden: !MandantConfig.getConfigValue('hasBookingBlockingTimes'),
        handler: () => this.showBlockedTimes(),
      }),
    ];
  }

  private enableDetails(): void {
    // With hasBookings at 0 the rows and the whole closing set are disabled; what they hold stays
    // in the item.
    for (const part of this.details) part.setDisabled(!this.item.isOn('hasBookings'));
  }

  // ------------------------------------------------------------------------------------------- blocked times

  /** The service keeps them, so they are those of the item itself. */
  private countBlockedTimes(): string {
    // As the original is asked, switching bookings on in the copy still shows the text for none
    // until that is saved. With bookings on, a count of 0 goes through countText like other
    // counts.
    const { originalItem } = this.viewConfig;
    if (!originalItem.isOn('hasBookings')) return text('none');
    const { length } = originalItem.shares.store.getBlockedBookings();
    const key = 'item.bookings.bockedBookings.count';
    return countText(length, `${key}.single`, `${key}.multiple`);
  }

  /**
   * Needs bookings to be on in the original. If they are on only in the copy, the user is told to
   * save first and no view opens.
   */
  private showBlockedTimes(): void {
    const { originalItem: itemObject } = this.viewConfig;
    if (!itemObject.isOn('hasBookings')) {
      alert({ title: text('item.edit.unsavedDataTitle'), msg: text('item.form.saveFirst.text'), ui: 'decline' });
      return;
    }
    this.setActiveElement('toggleBlockedBookings', this.viewName);
    // The view gets the original, the same item whose blocked times are counted in the row.
    openView('panelShare', { itemObject, blockBooking: true, title: text('item.bookings.bockedBookings') });
  }

  // -------------------------------------------------------------------------------------- the end of a booking

  private createClosing(): FieldSet {
    this.autoClose = this.createSwitch('isBookingAutoClose', 'item.bookings.close.auto', {
      onChange: () => this.saveAutoClose(),
    });
    this.checkList = TextFieldOption.create({
      id: 'toggleCheckList',
      label: text('checklist'),
      value: this.getCheckList()?.name ?? text('checklist.none'),
      image: { img: getImageUrl('Button_checkList.png'), mask: true, style: { background: 'var(--kv-green-strong)' } },
      hasNarrow: true,
      autoRemoveClick: true,
      handler: () => this.showCheckLists(),
    });
    return FieldSet.create({
      cls: 'fieldsetBookingClose',
      title: text('item.bookings.close.auto.title'),
      // Each entry joins a title, the key of its explanation and the row it belongs to.
      questionMark: () =>
        this.explain(
          [text('item.bookings.close.auto'), 'item.bookings.close.auto.info', this.autoClose],
          [text('checklist'), 'checklist.info', this.checkList],
        ),
      items: [this.autoClose, this.checkList],
    });
  }

  /** Where the item exists already this holds at once, together with everything that was changed before. */
  private saveAutoClose(): void {
    const { saveFn } = this.viewConfig;
    // With saveFn the check list row changes only once saveFn calls back; without it there is
    // nothing to wait for.
    if (saveFn) saveFn(this, () => this.enableCheckList());
    else this.enableCheckList();
  }

  /** Nobody ticks a list when the booking ends by itself. */
  private enableCheckList(): void {
    // The callback of a save can arrive after the page was closed, when the row must not be
    // touched any more.
    if (!this.isDestroyed) this.checkList.setDisabled(this.item.isOn('isBookingAutoClose'));
  }

  private getCheckList(): CheckList | undefined {
    // May be undefined, which callers turn into the text for no list.
    return lookup('TreeStore').getCheckList(this.viewConfig.originalItem.getConfig('checkList'));
  }

  /**
   * Hands the choice to the controller along with a clone, so that it doesn't get the store's own
   * list object.
   */
  private showCheckLists(): void {
    dispatch({
      controller: 'controllerCheckLists',
      action: 'showChecklists',
      item: this.item,
      checklist: clone(this.getCheckList()),
      onChangeItemFn: () => this.onCheckListChanged(),
      history: this.getHistory(),
    });
  }

  /** The service has it already. A later save of the copy must not bring the old one back. */
  private onCheckListChanged(): void {
    // Copies from the original, which therefore has to carry the new list before this runs. It
    // happens even if the page is gone, since the copy outlives it; only the row below needs a
    // living page.
    this.item.setConfig('checkList', this.viewConfig.originalItem.getConfig('checkList'), true);
    if (!this.isDestroyed) this.checkList.setValue(this.getCheckList()?.name ?? text('checklist.none'));
  }
}

registerView('panelItemFormBookings', ViewItemFormBookings);
