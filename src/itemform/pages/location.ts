/*
 * Builds the page for an item's position and for recording its trips or motor hours. The position
 * picker, the unit and the meter field write into the edited item as they change, and each group
 * is enabled by its own main switch. Leaving runs through mayGoBack, which first wants a readable
 * meter and then a place if the position is on. An unreadable meter is put back to the reading of
 * the original item.
 */
import { registerView } from '../../base/views.ts';
import { PositionPicker } from '../../components/map/position-picker.ts';
import { alert } from '../../core/alert.ts';
import { KILOMETRES, MILES } from '../../core/protocol.ts';
import { text, textMarkup } from '../../core/texts.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import type { NumberField } from '../../toolkit/number-field.ts';
import type { OptionRow } from '../../toolkit/option-row.ts';
import { SelectField } from '../../toolkit/select-field.ts';
import { PageHeader } from './page-header.ts';
import { askForNumber, createNumberField } from './price-fields.ts';
import { ItemSettingsPage } from './settings-page.ts';

declare module '../../base/views.ts' {
  interface Views {
    panelItemFormLocation: ViewItemFormLocation;
  }
}

/** Where an item is, and whether its trips or the hours of its motor are written down. */
export class ViewItemFormLocation extends ItemSettingsPage {
  override cls = 'formPage kv-kind-location';
  protected override readonly page = 'itemFormLocation';
  /**
   * createMovement fills these three, and enableMovement relies on all of them.
   */
  private hasCounter!: OptionRow;
  private counter!: NumberField;
  private unit!: SelectField;

  /**
   * Start of a text key, used alone for the switch and its set and with .withPosition for the page
   * title.
   */
  private get movementLabel(): string {
    return this.item.hasMotorHours() ? 'item.motorhours' : 'item.movement';
  }

  protected override getTitle(): string {
    return text(`${this.movementLabel}.withPosition`);
  }

  override initComponentContent(): void {
    const info = `item.edit.location.info${this.item.hasMotorHours() ? 3 : 2}`;
    this.add(
      PageHeader.create({ icon: 'Button_kv_location.png', info: text(info) }),
      this.createPosition(),
      this.createMovement(),
    );
    super.initComponentContent();
  }

  private createPosition(): FieldSet {
    const picker = PositionPicker.create({
      viewConfig: {
        label: text('item.position.change'),
        autoPosition: true,
        position: this.item.getChosenPlace(),
        mapOptions: { centerMap: true },
        // The place goes into the item at once, latitude first, and mayGoBack then finds it
        // through getChosenPlace.
        onPositionChange: (position) => {
          this.item.setConfig('itemLocation', [position.lat(), position.lng()]);
          this.item.hasFoundPlace = false;
        },
      },
    });
    const everybody = this.createSwitch('hasLocationUserChange', 'item.edit.location.everybodyCanChange2');
    // Picker and permission depend on hasLocation alone. A chosen place is kept while they are
    // disabled.
    const enable = (): void => {
      for (const part of [picker, everybody]) part.setDisabled(!this.item.isOn('hasLocation'));
    };
    const hasLocation = this.createSwitch('hasLocation', 'item.edit.location', { onChange: enable });
    enable();
    return FieldSet.create({ items: [hasLocation, picker, everybody] });
  }

  // ----------------------------------------------------------------------------------------------- movement

  private createMovement(): FieldSet {
    const label = this.movementLabel;
    // Wrapped in a function because the switches need it before unit and counter exist.
    const enable = (): void => this.enableMovement();
    const hasMovement = this.createSwitch('hasMovement', label, { onChange: enable });
    this.unit = this.createUnit();
    this.hasCounter = this.createSwitch('hasMovementCounter', 'item.config.hasMovementCounter.label', {
      onChange: enable,
    });
    this.counter = createNumberField({
      name: 'valueCounter',
      label: text('item.config.valueMovementCounter.label'),
      value: this.item.getConfig('valueMovementCounter'),
      // Text that is no number arrives here as 0, so the item alone can't tell an empty meter from
      // one at 0. mayGoBack therefore looks at the field.
      onChange: (reading) => this.item.setConfig('valueMovementCounter', reading),
    });
    // Must stay below the creation of unit, hasCounter and counter: enableMovement calls all three
    // and would fail on an undefined one.
    enable();
    const help = this.item.hasMotorHours() ? 'item.edit.motorhours.text' : 'item.edit.movement.text';
    // Whether the set is shown goes by item.hasMovement(); whether its rows can be used goes by
    // the hasMovement setting.
    return FieldSet.create({
      title: text(label),
      hidden: !this.item.hasMovement(),
      questionMark: () =>
        this.explain(
          [text(label), help, hasMovement],
          [text('item.config.hasMovementCounter.label'), 'item.config.hasMovementCounter.info', this.hasCounter],
        ),
      items: [hasMovement, this.unit, this.hasCounter, this.counter],
    });
  }

  /**
   * Offers kilometres or miles, so it is hidden for items that count motor hours.
   */
  private createUnit(): SelectField {
    return SelectField.create({
      id: 'movementUnit',
      name: 'movementUnit',
      label: text('item.edit.location.movement.unit.label'),
      hidden: this.item.hasMotorHours(),
      options: [KILOMETRES, MILES].map((value) => ({ value, text: text(`item.edit.location.movement.unit.${value}`) })),
      hiddenValue: this.item.getConfig('valueMovementUnit'),
      listeners: { change: (_field, value) => this.item.setConfig('valueMovementUnit', value) },
    });
  }

  private enableMovement(): void {
    const isOn = this.item.isOn('hasMovement');
    this.unit.setDisabled(!isOn);
    this.hasCounter.setDisabled(!isOn);
    // The meter needs both switches. With hasMovement 0 and hasMovementCounter 1 it is disabled;
    // turning trips on enables it, and turning the counter off disables it again.
    this.counter.setDisabled(!isOn || !this.item.isOn('hasMovementCounter'));
  }

  // ------------------------------------------------------------------------------------------------ leaving

  protected override mayGoBack(): boolean {
    const { item } = this;
    // Comes before the check of the place, so that a meter stored as 0 is repaired even if the
    // place would be refused too.
    if (this.counter.getValue() === undefined) {
      this.restoreReading();
      return false;
    }
    // A position that is switched off needs no place; otherwise getChosenPlace must not be empty.
    if (!item.isOn('hasLocation') || item.getChosenPlace().length > 0) return true;
    // Only picks the wording: 2.5 gives the text saying that others can find the item, 0 the plain
    // one.
    const isPublic = item.getConfig('isPublic') > 0;
    alert({
      title: text('app.newItemForm.public.missing.location.title'),
      msg: textMarkup(`app.newItemForm.${isPublic ? 'public.' : ''}missing.location.text`),
      ui: 'decline',
    });
    return false;
  }

  /** Nobody knows by heart what the meter showed, and the next trip is counted from there. */
  private restoreReading(): void {
    // Taken from the original because the copy has already lost it. If the meter was 85640 and the
    // text typed over it can't be read, the copy holds 0 by now.
    const reading = this.viewConfig.originalItem.getConfig('valueMovementCounter');
    // Item and field are both set back, as one holds 0 and the other the unreadable text. The page
    // stays open this time, and the next attempt finds a number and passes.
    this.item.setConfig('valueMovementCounter', reading);
    this.counter.setValue(reading);
    askForNumber(this.counter, text('item.config.valueMovementCounter.label'));
  }
}

registerView('panelItemFormLocation', ViewItemFormLocation);
