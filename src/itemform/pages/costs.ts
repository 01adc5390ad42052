/*
 * Builds the page for an item's currency, prices, receivers of the money and shared expenses. The
 * number fields come from price-fields.ts and write into the edited item, and the switches enable
 * or disable the rows that depend on them. Receivers and prices are checked in mayGoBack when the
 * user leaves, so the fields made in createPrices are kept for that check and for the help text.
 */
import type { Code } from '../../base/code.ts';
import { registerView } from '../../base/views.ts';
import { EXPENSES } from '../../components/categories/categories.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { getImageUrl } from '../../core/urls.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import type { NumberField } from '../../toolkit/number-field.ts';
import { TextFieldOptionUser } from '../../toolkit/option-row-user.ts';
import { PageHeader } from './page-header.ts';
import {
  askForMissingPrice,
  getCostsPerDistance,
  getCostsPerHour,
  getCurrencyField,
  getDistancePriceLabel,
  getTimePriceLabel,
} from './price-fields.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemFormCosts: ViewItemFormCosts;
  }
}

/** What the use of an item costs and who gets the money, and whether its expenses are shared. */
export class ViewItemFormCosts extends ItemSettingsPage {
  override cls = 'formPage kv-kind-costs';
  protected override readonly page = 'itemFormCosts';
  /**
   * Kept so that the alert about a missing receiver can point at the whole set.
   */
  private prices!: FieldSet;
  private perDistance!: NumberField;
  private perHour!: NumberField;
  private receivers!: TextFieldOptionUser;

  /** Groups that only share expenses have neither trips nor bookings. */
  private get hasOnlyExpenses(): boolean {
    // Hides the prices as well as the expense switches for trips and bookings.
    return this.item.getConfig('category') === EXPENSES;
  }

  protected override getTitle(): string {
    return text('item.form.title.costsAndExpenses');
  }

  override initComponentContent(): void {
    // Has to run before the page can be left or explained, as it fills the three fields used
    // there.
    this.prices = this.createPrices();
    this.add(
      PageHeader.create({ icon: 'Button_kv_costs.png', info: text('item.edit.costs.info') }),
      FieldSet.create({ items: [getCurrencyField(this)] }),
      this.prices,
      this.createExpenses(),
    );
    super.initComponentContent();
  }

  // ------------------------------------------------------------------------------------------------- prices

  private createPrices(): FieldSet {
    this.perDistance = getCostsPerDistance(this);
    this.perHour = getCostsPerHour(this);
    this.receivers = this.createReceivers();
    const fields = [this.perDistance, this.perHour, this.receivers];
    // Reads the switch from the item, so the same function serves for the start and for later
    // changes.
    const enable = (): void => {
      for (const field of fields) field.setDisabled(!this.item.isOn('hasPricePer'));
    };
    const hasPrices = this.createSwitch('hasPricePer', 'item.edit.costs.valuePer.title', { onChange: enable });
    // onChange comes with a change only, so the first state is set here. With hasPricePer at 0
    // both prices and the receivers start disabled.
    enable();
    return FieldSet.create({
      title: text('item.edit.costs.valuePer.title'),
      hidden: this.hasOnlyExpenses,
      // The help is put together when asked for, so its labels fit the item at that moment.
      questionMark: () => this.explainPrices(),
      items: [hasPrices, ...fields],
    });
  }

  /** Where nobody was chosen yet, the user gets the money. */
  private createReceivers(): TextFieldOptionUser {
    const { item } = this;
    const title = text('item.edit.costsPerReceiver.title');
    const row = TextFieldOptionUser.create({
      id: 'receiver',
      cls: 'priceReceivers',
      label: title,
      itemObject: item,
      image: item.getPicture(),
      hasNarrow: true,
      userSheetOptions: {
        title,
        hasAll: true,
        hasMe: true,
        multiSelect: true,
        onlyMembers: true,
        meSynonym: ['you', 'youAnd'],
      },
      // An empty choice is stored as it is; mayGoBack is what refuses it beside a price.
      handler: (userCodes) => this.item.setConfig('valuePricePerReceiver', userCodes),
    });
    const chosen = item.getConfig('valuePricePerReceiver');
    // The default reaches the item too, not just the row: with user code 7 and no receivers
    // stored, opening the page leaves valuePricePerReceiver at [7]. Without this, an existing
    // price would keep the user from leaving until a receiver was picked.
    row.setUserSelection(chosen.length > 0 ? chosen : [App.config.myUserCode as Code]);
    return row;
  }

  private explainPrices(): void {
    const { item } = this;
    // Miles share the explanation for kilometres; only motor hours have their own. The title in
    // front of it does name the item's real unit.
    const unit = item.hasMotorHours() ? 'MotorHour' : 'Km';
    this.explain(
      [getDistancePriceLabel(item), `item.edit.movement.valueMovementPer${unit}.text2`, this.perDistance],
      [getTimePriceLabel(item), 'item.edit.movement.valueBookingPerHour.text2', this.perHour],
      [text('item.edit.costsPerReceiver.title'), 'item.edit.movement.valueMovementPerKm.receiver.text', this.receivers],
    );
  }

  // ----------------------------------------------------------------------------------------------- expenses

  private createExpenses(): FieldSet {
    const { item, hasOnlyExpenses } = this;
    const hasMotorHours = item.hasMotorHours();
    // The rows for trips and bookings are created even where they are hidden, so enable can treat
    // the three alike.
    const details = [
      this.createSwitch('hasCostsAll', 'item.edit.exepenses.enable.others'),
      this.createSwitch('hasMovementCosts', `item.costs.${hasMotorHours ? 'motorhour' : 'movement'}Costs`, {
        image: { img: getImageUrl('Button_track.png'), mask: true, style: { background: 'var(--kv-location)' } },
        hidden: hasOnlyExpenses || !item.hasMovement(),
      }),
      this.createSwitch('hasBookingCosts', 'item.costs.bookingCosts', {
        image: { img: getImageUrl('Button_time.png'), mask: true, style: { background: 'var(--kv-booking)' } },
        hidden: hasOnlyExpenses || !item.isOn('hasBookings'),
      }),
    ];
    // Turning hasCosts off disables the detail switches without resetting them, so their values
    // are there again when it is turned on.
    const enable = (): void => {
      for (const row of details) row.setDisabled(!this.item.isOn('hasCosts'));
    };
    const hasCosts = this.createSwitch('hasCosts', 'item.costs.title', { onChange: enable });
    enable();
    return FieldSet.create({
      title: text('item.costs.title'),
      // Here the help points at the set itself, which is why it is taken from the argument and not
      // from a field.
      questionMark: (fieldSet) =>
        this.explain([text('item.costs.title'), 'item.edit.costs.costsPerDistance.text', fieldSet]),
      items: [hasCosts, ...details],
    });
  }

  // ------------------------------------------------------------------------------------------------ leaving

  protected override mayGoBack(): boolean {
    // Returning false keeps the page open. A price of 2 with receivers [] is refused here, while 2
    // with [7] goes on to the check of the numbers.
    const { item } = this;
    const hasPrice = item.getConfig('valuePricePerDistance') > 0 || item.getConfig('valuePricePerHour') > 0;
    if (hasPrice && item.getConfig('valuePricePerReceiver').length === 0) {
      alert({
        title: text('item.edit.costsPerReceiver.title'),
        msg: textMarkup('item.form.missing.costReceiver.text'),
        ui: 'decline',
        showByEl: this.prices,
      });
      return false;
    }
    // The fields are asked and not the item, because an unreadable price is stored as 0. After a
    // price of 2 is cleared, the item holds 0, the receiver check above lets it pass, and only the
    // field still tells that a number is missing.
    return !askForMissingPrice([this.perDistance, this.perHour]);
  }
}

registerView('panelItemFormCosts', ViewItemFormCosts);
