import './glyphs.css';
import './field.css';
import { Component, type ComponentEvents } from '../base/component.ts';
import type { MarkupValue } from '../base/markup.ts';

export interface FieldEvents extends ComponentEvents {
  change: [field: Field, ...details: unknown[]];
}

/** What forms and settings are made of: a row with a name, a label and a value. */
export class Field extends Component {
  declare readonly Events: FieldEvents;
  override baseCls = 'x-field';
  name = '';
  label: MarkupValue = '';
  value: unknown = undefined;
  /** The value that the field began with. */
  originalValue: unknown = undefined;

  getValue(): unknown {
    return this.value;
  }

  setValue(value: unknown): unknown {
    this.value = value;
    return this;
  }

  /** Neither the field nor the field set around it is disabled. */
  isUsable(): boolean {
    return this.el.closest('.x-item-disabled') === null;
  }
}

let lastId = 0;

/** Ties a label to its input. */
export function createFieldId(): string {
  lastId += 1;
  return `field-${lastId}`;
}
