/*
 * Shows one address field above the inherited invite button and invites whoever is typed there.
 * The text travels from the field through setEmail into viewConfig.email, and onSelectionSuccess
 * reads it from there, not from the field. The same check, validateEmail, decides whether the
 * button can be used and whether an invitation goes out.
 */
import '../components/record-form.css';
import { registerView } from '../base/views.ts';
import { validateEmail } from '../core/helpers.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { getInvitationTitle, type InvitationConfig } from './contact-invitations.ts';
import { InvitationScreen } from './invitation-screen.ts';

declare module '../base/views.ts' {
  interface Views {
    panelItemUsersFormSingle: ViewItemUsersFormSingle;
  }
}

/** Invites somebody to the active item by his address. */
export class ViewItemUsersFormSingle extends InvitationScreen {
  override cls = 'recordForm';
  override scroll = 'vertical' as const;
  declare viewConfig: InvitationScreen['viewConfig'] & InvitationConfig & { email?: string };

  private field!: TextField;

  protected override initComponent(): void {
    super.initComponent();
    const left = [createBackButton(() => this.onBackAction())];
    this.addDocked(Toolbar.create({ left, ...getInvitationTitle(this.viewConfig) }));
    sendEventTracking({ page: 'itemUsersFormSingle' });
  }

  override initComponentContent(): void {
    this.field = TextField.create({
      name: 'email',
      inputType: 'email',
      placeHolder: text('emailAddress'),
      required: true,
      value: this.viewConfig.email ?? '',
    });
    const onTyped = (): void => this.setEmail(this.field.getValue());
    this.field.addListener({ keyup: onTyped, change: onTyped, action: () => this.onSelectionSuccess() });
    this.add(FieldSet.create({ items: [this.field] }), this.buttonInvite);
    // A preset address has to be checked once here, because the listeners above run only when
    // something happens in the field.
    this.setEmail(this.field.getValue());
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.field.focus();
  }

  /**
   * Keeps the stored address and the state of the button in step; a change to one without the
   * other would let them disagree.
   */
  private setEmail(email: string): void {
    this.viewConfig.email = email;
    this.buttonInvite.setDisabled(!validateEmail(email));
  }

  protected override onSelectionSuccess(): void {
    const { email = '' } = this.viewConfig;
    // The field's action event comes here without passing through the button, so the address is
    // checked again. What stands before the first @ serves as the name.
    if (validateEmail(email)) this.inviteToActiveItem([{ name: email.split('@')[0], id: email }]);
  }
}

registerView('panelItemUsersFormSingle', ViewItemUsersFormSingle);
