/*
 * Turns a typed e-mail address into a row that can be chosen like a person. Key and change events
 * lead to `read`, which compares the valid address with the last one and tells `onAddress` of a
 * difference, with a row or with nothing.
 */
import './typed-address.css';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { validateEmail } from '../core/helpers.ts';
import { text } from '../core/texts.ts';
import { User } from '../model/user.ts';
import { TextField } from '../toolkit/text-field.ts';
import { type MarkedRow, TYPED } from './marks.ts';

/** A field for the address of somebody who is in no list. */
export class TypedAddress extends Container {
  override cls = 'typedAddress';
  /** Each time that there is another address than before, or none any more. */
  onAddress!: (row?: MarkedRow) => void;
  private address = '';
  private field!: TextField;

  protected override initComponent(): void {
    super.initComponent();
    const read = (): void => this.read();
    this.field = TextField.create({
      name: 'email',
      inputType: 'email',
      placeHolder: text('emailAddress'),
      autoComplete: false,
      listeners: { keyup: read, change: read },
    });
    this.add(Component.create({ cls: 'selectBox' }), this.field);
  }

  private read(): void {
    const typed = this.field.getValue().trim();
    // Text that is no valid address counts as none, so 'tom' alone reports nothing.
    const address = validateEmail(typed) ? typed : '';
    // One input can raise both events; the second finds the same address and stops here.
    if (address === this.address) return;
    this.address = address;
    this.el.classList.toggle('selected', address !== '');
    this.onAddress(address ? createRow(address) : undefined);
  }

  empty(): void {
    this.field.setValue('');
    // Read at once, so the mark goes and `onAddress` hears of it without waiting for an event.
    this.read();
  }

  focus(): void {
    this.field.focus();
  }
}

/**
 * Typed addresses share one user code, so the name has to tell them apart.
 */
function createRow(address: string): MarkedRow {
  return { userCode: TYPED, name: address, image: new User(undefined, address).getPicture() };
}
