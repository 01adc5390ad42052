import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { text } from '../core/texts.ts';

/** The row below an amount: what it comes to, and a button with the currency that it is typed in. */
export class ExchangeRow extends Container {
  override baseCls = 'x-field-currency-container';
  override cls = 'x-field listFormField';
  handler?: () => void;

  private readonly output = Component.create({ baseCls: 'x-field-currency-output', cls: 'x-form-label' });
  private button!: Button;

  protected override initComponent(): void {
    this.button = Button.create({ disabled: this.disabled, handler: () => this.handler?.() });
    this.items = [this.output, this.button];
    super.initComponent();
  }

  /** A currency's symbol, or a rate that was typed; with a result when the amount is exchanged. */
  display(currency: string, result = ''): void {
    this.button.setText(currency);
    this.button.el.ariaLabel = `${text('item.edit.currency')} ${currency}`;
    this.button.el.classList.toggle('kv-button-confirm', result === '');
    this.button.el.classList.toggle('kv-button-decline', result !== '');
    this.output.setHTML(result);
  }
}
