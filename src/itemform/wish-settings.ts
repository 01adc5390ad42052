/*
 * Builds the fields for a wish: a wheel of prices, the currency, a slider for the number of
 * people, and a line with the price per person. The slider works with positions in `PERSONS`, not
 * with numbers of people, so its values pass through `toPersons` before they are shown or stored.
 * Changes are written straight into the item that the form saves, and the summary is worked out
 * anew from both fields.
 */
import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { writePrice } from '../core/numbers.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getPricePerPerson } from '../model/wish-price.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { OptionRow, TextFieldOption } from '../toolkit/option-row.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { Slider } from '../toolkit/slider.ts';
import type { ItemFormPage } from './item-form-page.ts';
import { getCurrencyField } from './pages/price-fields.ts';

/** The prices on the wheel: from one to the next, by a step. */
const PRICE_RUNS = [
  [100, 600, 100],
  [800, 2000, 200],
  [2250, 3500, 250],
  [4000, 7000, 500],
  [8000, 16_000, 1000],
  [18_000, 30_000, 2000],
  [35_000, 80_000, 5000],
  [90_000, 180_000, 10_000],
  [200_000, 300_000, 20_000],
  [350_000, 800_000, 50_000],
  [900_000, 1_800_000, 100_000],
  [2_000_000, 4_000_000, 200_000],
  [4_500_000, 7_000_000, 500_000],
  [8_000_000, 25_000_000, 1_000_000],
] as const;
/**
 * The + 1 includes the last price of a run: 100 to 600 by 100 gives 500 / 100 + 1 = 6 prices. The
 * next run starts at 800, so no price comes twice.
 */
const PRICES = PRICE_RUNS.flatMap(([first, last, step]) =>
  Array.from({ length: Math.floor((last - first) / step) + 1 }, (_, index) => first + index * step),
);
const USUAL_PRICE = 1000;
const PERSONS = [2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 16, 18, 20, 25, 30, 35, 40, 45, 50];

/** What a wish may cost, and with how many people it is to be shared. With `onTransferAction` it can come true. */
export function getWishFieldSet(
  form: ItemFormPage,
  { onTransferAction }: { onTransferAction?: (row: TextFieldOption) => void } = {},
): FieldSet {
  const { itemObject } = form.viewConfig;
  // A price of 0 counts as not set and shows the usual one; it isn't written to the item until the
  // user changes it.
  const price = createPriceField(itemObject.getConfig('wishPrice') || USUAL_PRICE);
  const people = createPeopleSlider(itemObject.getConfig('wishPersons'));
  const summary = OptionRow.create({ id: 'inputSummary', label: text('wish.settings.summary.label') });
  // While the slider is dragged the number is passed in; otherwise it is read from the slider.
  const showPrice = (persons = toPersons(people.getValue())): void => {
    people.setLabel(text('xPerson', [persons]));
    summary.setValue(getPricePerPerson(Number(price.getValue()), persons));
  };
  price.addListener('change', (_field, value) => {
    showPrice();
    // Reached through the form anew, because a save may have replaced `itemObject` since the
    // fields were built.
    form.viewConfig.itemObject.setConfig('wishPrice', value);
  });
  people.addListener({
    // Dragging updates the display alone; the item gets the number on `change`. Position 9, for
    // example, stands for 12 persons.
    drag: (_slider, _thumb, index) => showPrice(toPersons(index)),
    change: (_slider, _thumb, index) => {
      showPrice();
      form.viewConfig.itemObject.setConfig('wishPersons', toPersons(index));
    },
  });
  // Fills the summary, and sets the slider's label from its actual position, before anything is
  // touched.
  showPrice();
  const items: Component[] = [price, getCurrencyField(form), people, summary];
  if (onTransferAction) {
    const label = text('wish.tranfer.title');
    items.push(
      TextFieldOption.create({
        label,
        centered: true,
        ui: 'confirm',
        autoRemoveClick: true,
        handler: onTransferAction,
      }),
    );
  }
  return FieldSet.create({
    cls: 'fieldsetWish',
    title: text('wish.settings.fieldset.label'),
    questionMark: () => explain(price, people),
    items,
  });
}

function createPriceField(hiddenValue: number): SelectField {
  const options = PRICES.map((value) => ({ text: writePrice(value), value }));
  // A price from elsewhere stays what it is.
  if (!PRICES.includes(hiddenValue)) options.push({ text: writePrice(hiddenValue), value: hiddenValue });
  // Brings an added price to its place: 700 ends up between 600 and 800 instead of at the end of
  // the wheel.
  options.sort((first, second) => first.value - second.value);
  return SelectField.create({ id: 'inputPrice', label: text('wish.settings.price.label'), options, hiddenValue });
}

function createPeopleSlider(persons: number): Slider {
  // `indexOf` gives -1 for a number that isn't listed, such as 11, and the slider then starts at
  // position 0, which is 2 persons.
  const value = Math.max(0, PERSONS.indexOf(persons));
  return Slider.create({ id: 'inputPeople', maxValue: PERSONS.length - 1, value, label: text('xPerson', [persons]) });
}

function toPersons(index: number): number {
  // A position outside the list counts as 2 persons, the same as the first one.
  return PERSONS[index] ?? 2;
}

function explain(price: Component, people: Component): void {
  const title = { text: text('wish.settings.fieldset.label') };
  const messages: InstructionMessage[] = [
    { title, text: textMarkup('wish.settings.info.price'), showByEl: price },
    { title, text: textMarkup('wish.settings.info.people'), showByEl: people },
  ];
  const defaults = { highlight: 'box', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
}
