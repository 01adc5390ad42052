/*
 * Shows a row with a number field and turns what is typed there into a distance and its price.
 * Focus changes refresh the wording, while key presses and changes lead to `read`, which compares
 * the entry with the item's settings, updates the row, stores the result in `typed` and fires the
 * event of the same name. When the item changes, `followItem` has to be called, since the row
 * keeps no watch on the item itself.
 */
import '../toolkit/select-box.css';
import './distance-entry.css';
import type { Code } from '../base/code.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { App } from '../core/app.ts';
import { toMetres } from '../core/distance.ts';
import { writeAmount } from '../core/numbers.ts';
import { text } from '../core/texts.ts';
import type { Item } from '../model/item.ts';
import { NumberField } from '../toolkit/number-field.ts';
import { describePrice } from './use-options.ts';

const OPTION = 'item.tracking.record.stop.message.option';

interface DistanceEntryEvents extends ComponentEvents {
  /** Another distance was typed, or none any more. */
  typed: [];
}

interface Wording {
  label: string;
  placeHolder: string;
  /** While the field has the focus. */
  question: string;
}

/** Takes how far an item went, how long its motor ran, or what its meter shows now. */
export class DistanceEntry extends Container {
  declare readonly Events: DistanceEntryEvents;
  override cls = 'distanceEntry';
  item!: Item;
  /** What stands in the field at first. */
  reading?: number;
  /** What was typed, with its price. */
  typed?: ReturnType<Item['getPriceForDistance']> & { reading?: number };

  private readonly body = add('div', 'ux-standard-list-content');
  private readonly title = add('div', 'ux-standard-list-title');
  private readonly valueEl = add('div', 'ux-standard-list-value');
  private readonly details = add('div', 'ux-standard-list-text');
  private field!: NumberField;

  protected override initComponent(): void {
    const line = add('div', 'ux-standard-list-line');
    line.append(this.title, this.valueEl);
    this.body.append(line);
    this.field = NumberField.create({ minValue: 0, value: this.reading });
    this.items = [this.field];
    super.initComponent();
    // Appended after the base has set up the field, so that the price or the error is the last
    // line of the body.
    this.body.append(this.details);
    // With this role, screen readers announce the new price or error without the focus leaving the
    // field.
    this.details.setAttribute('role', 'status');
    this.el.append(add('span', 'selectBox'), this.body);
    this.field.addListener({
      focus: () => this.showWording(),
      blur: () => this.showWording(),
      // Typing and then leaving the field can read the same entry twice, so listeners to `typed`
      // have to cope with repeats.
      keyup: () => this.read(),
      change: () => this.read(),
    });
    this.listen(this.el, 'click', () => this.field.focus());
    this.showWording();
  }

  private showWording(): void {
    const { input, isFocused } = this.field;
    const { label, placeHolder, question } = getWording(this.item);
    this.title.textContent = label;
    input.ariaLabel = label;
    input.placeholder = isFocused ? question : placeHolder;
  }

  override getTargetEl(): HTMLElement {
    return this.body;
  }

  /** Something stands in the field, though it may not be a distance yet. */
  get isFilled(): boolean {
    // Differs from `typed`: with a meter at 500, an entry of 500 fills the field but leaves
    // `typed` undefined.
    return this.field.getValue() !== undefined;
  }

  /** Somebody may change the price or the unit, or mend the meter, before the distance is sent. */
  followItem(): void {
    this.showWording();
    // An empty field is not read again, so a change of the item fires no `typed` event for it.
    if (this.isFilled) this.read();
  }

  private read(): void {
    const { item, field } = this;
    const entered = field.getValue();
    // Without a counter the entry is itself the distance, so nothing is taken off.
    const last = hasCounter(item) ? item.getConfig('valueMovementCounter') : 0;
    // A meter that stood at 500 and now shows 512 gives 12, in the item's own unit.
    const amount = entered === undefined ? 0 : entered - last;
    const metres = toMetres(amount, item.getConfig('valueMovementUnit'));
    // Zero, a negative amount and an empty field get no price. That also leaves `typed` undefined
    // and the row unselected.
    const price = metres > 0 ? item.getPriceForDistance(metres, App.config.myUserCode as Code) : undefined;
    // A reading equal to the last one counts as too low, as nothing was driven. An empty field is
    // no error.
    const isTooLow = hasCounter(item) && entered !== undefined && amount <= 0;
    this.details.classList.toggle('alertText', isTooLow);
    this.details.textContent = isTooLow
      ? text('item.config.valueMovementCounter.validation.toolow', [writeAmount(last)])
      : price
        ? describePrice(price)
        : '';
    this.el.classList.toggle('selected', price !== undefined);
    this.valueEl.textContent = price?.distanceInUnitFormatted ?? '';
    // The reading itself is kept beside the distance just for items with a counter: 512 next to
    // the 12 that it stands for.
    this.typed = price && { ...price, reading: hasCounter(item) ? entered : undefined };
    this.fireEvent('typed');
  }
}

function hasCounter(item: Item): boolean {
  return item.isOn('hasMovementCounter');
}

function getWording(item: Item): Wording {
  // The counter goes first, so an item that has both a counter and motor hours asks for the meter
  // reading.
  if (hasCounter(item)) {
    const key = 'item.config.valueMovementCounter';
    const question = text(`${key}.now`);
    return { label: text(`${key}.label`), placeHolder: question, question };
  }
  const placeHolder = text(`${OPTION}.${item.hasMotorHours() ? 'motorhours' : 'movement'}.text`);
  if (item.hasMotorHours()) {
    return { label: text('item.motorhours'), placeHolder, question: text(`${OPTION}.motorhours.text2`) };
  }
  return { label: text(`${OPTION}.movement`), placeHolder, question: text('distance.in', [item.getDistanceUnit()]) };
}

function add(tag: 'div' | 'span', cls: string): HTMLElement {
  const el = document.createElement(tag);
  el.className = cls;
  return el;
}
