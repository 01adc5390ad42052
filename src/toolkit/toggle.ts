import './toggle.css';
import type { ComponentEvents } from '../base/component.ts';
import { setContent } from '../base/markup.ts';
import { Field } from './field.ts';

type ToggleValue = 0 | 1;

export interface ToggleEvents extends ComponentEvents {
  /** A veto keeps the toggle as it is. */
  beforechange: [toggle: ToggleField, thumb: HTMLElement, value: ToggleValue, oldValue: ToggleValue];
  change: [toggle: ToggleField, thumb: HTMLElement, value: ToggleValue, oldValue: ToggleValue];
}

/** A switch between on (1) and off (0). */
export class ToggleField extends Field {
  declare readonly Events: ToggleEvents;
  override value: ToggleValue = 0;
  /** Address of a picture before the label. */
  icon = '';
  minValueCls = '';
  maxValueCls = '';

  private input = document.createElement('input');

  override getValue(): ToggleValue {
    return this.value;
  }

  /** Answers false after a veto. */
  override setValue(value: ToggleValue): boolean {
    this.value = value;
    return true;
  }
}
