import { getCurrencyFromList } from '../../components/currency-sheet.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import { AppCodes, NO_CURRENCY } from '../../core/codes.ts';
import { text, textMarkup } from '../../core/texts.ts';
import type { Item } from '../../model/item.ts';
import { NumberField } from '../../toolkit/number-field.ts';
import { TextFieldOption } from '../../toolkit/option-row.ts';
import type { ItemFormPage } from '../item-form-page.ts';

/** The fields for an item's prices. Each writes into the item that the given form edits. */

type Form = Pick<ItemFormPage, 'viewConfig'>;

const HOURS_A_DAY = 24;

export function getCurrencyField({ viewConfig }: Form): TextFieldOption {
  const getSymbol = (): string => AppCodes.getCurrencySymbol(viewConfig.itemObject.getConfig('valueCurrency'));
  return TextFieldOption.create({
    label: text('item.edit.currency'),
    value: getSymbol(),
    hasNarrow: true,
    autoRemoveClick: true,
    handler: (row) =>
      getCurrencyFromList({
        selected: viewConfig.itemObject.getConfig('valueCurrency'),
        defaultNoInfo: true,
        callback: (currency = NO_CURRENCY) => {
          viewConfig.itemObject.setConfig('valueCurrency', currency);
          if (!row.isDestroyed) row.setValue(getSymbol());
        },
      }),
  });
}

/** The price for a kilometre, a mile or an hour of the motor. */
export function getCostsPerDistance({ viewConfig }: Form): NumberField {
  const { itemObject } = viewConfig;
  return createNumberField({
    name: 'valuePricePerDistance',
    label: getDistancePriceLabel(itemObject),
    value: itemObject.getConfig('valuePricePerDistance'),
    hidden: !itemObject.hasMovement(),
    onChange: (price) => viewConfig.itemObject.setConfig('valuePricePerDistance', price),
  });
}

export function getDistancePriceLabel(item: Item): string {
  const unit = item.hasMotorHours() ? text('item.motorhour') : item.getDistanceUnit();
  return text('item.edit.movement.valueMovementPer.title', [unit]);
}

/** The price for booked time. It is kept per hour; where whole days are booked, it is shown and typed per day. */
export function getCostsPerHour({ viewConfig }: Form): NumberField {
  const { itemObject } = viewConfig;
  const hours = isBookedByDays(itemObject) ? HOURS_A_DAY : 1;
  const price = itemObject.getConfig('valuePricePerHour');
  return createNumberField({
    name: 'valuePricePerHour',
    label: getTimePriceLabel(itemObject),
    value: hours === 1 ? price : Math.round(price * hours * 100) / 100,
    onChange: (typed) => viewConfig.itemObject.setConfig('valuePricePerHour', typed / hours),
  });
}

export function getTimePriceLabel(item: Item): string {
  return text(`item.edit.movement.valueBookingPer${isBookedByDays(item) ? 'Day' : 'Hour'}.title`);
}

function isBookedByDays(item: Item): boolean {
  return item.isOn('isBooking24h');
}

interface NumberSettings {
  name: string;
  label: string;
  value: number;
  hidden?: boolean;
  onChange: (price: number) => void;
}

/** Tells that a field needs a number. */
export function askForNumber(field: NumberField, title = text('item.costs.form.value.label')): void {
  alert({
    title,
    msg: textMarkup('item.costs.form.costsType.value.alert.missing2.text', [App.config.localDecimalSeperator]),
    ui: 'decline',
    showByEl: field,
  });
}

/** A price that can't be read isn't 0: asks for the first one that is missing, and answers whether there is one. */
export function askForMissingPrice(prices: readonly (NumberField | undefined)[]): boolean {
  const missing = prices.find((price) => price && !price.hidden && price.getValue() === undefined);
  if (missing) askForNumber(missing);
  return missing !== undefined;
}

/** A number that typing replaces as a whole. */
export function createNumberField({ onChange, ...settings }: NumberSettings): NumberField {
  const field = NumberField.create({ ...settings, id: settings.name, stepValue: 0.01 });
  let known = field.getValue();
  // A key that types nothing changes no price either, though the field may show a rounded one.
  const report = (): void => {
    if (field.getValue() === known) return;
    known = field.getValue();
    onChange(known ?? 0);
  };
  field.addListener({ keyup: report, change: report, focus: () => field.later(0, () => field.select()) });
  return field;
}
