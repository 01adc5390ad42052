import type { Code } from '../base/code.ts';
import { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { validateEmail } from '../core/helpers.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { User } from '../model/user.ts';
import type { Params } from '../net/request.ts';
import { TextField } from '../toolkit/text-field.ts';
import { ChooserSheet } from './chooser-sheet.ts';
import type { Chosen } from './chosen-rows.ts';
import { describeGroup, isTenantAdmin, listKnownPeople } from './people.ts';
import type { PersonInput } from './person-list.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetServerUser: ViewSheetServerUser;
    panelPopupServerUser: ViewSheetServerUser;
  }
}

export interface UserChooserConfig extends ViewConfig {
  /** One person is picked, and the chooser closes. */
  onSelectUser?: (person: { userCode: string; name: string; picture: string }) => void;
  /** Otherwise people and groups are chosen and added to what these parameters name. */
  actionConfig?: { defaults: { target: 'itemUser'; params: Params }; callback?: () => void };
  /** Who isn't offered. */
  skip?: { users?: Code[]; userGroups?: Code[]; nonAppUser?: boolean };
  /** Asks in place of the usual question, and then submits. */
  onAction?: (groupCodes: string[], submit: (params?: Params) => void) => void;
}

/** Stands for the typed address among those who are chosen. */
const TYPED = {};

/** Picks one of the people whom the user knows, or invites several of them, and somebody by e-mail address. */
export class ViewSheetServerUser extends ChooserSheet {
  override viewConfig: UserChooserConfig = {};
  private email?: TextField;

  protected override initComponent(): void {
    this.hasBoxes = !this.viewConfig.onSelectUser;
    super.initComponent();
    sendEventTracking({ page: 'search', info: 'user' });
  }

  override initComponentContent(): void {
    super.initComponentContent();
    if (!this.hasBoxes) this.list.addListener('itemtap', (_list, index) => this.pick(index));
  }

  protected override getTitle() {
    return { bottom: text(this.hasBoxes ? 'item.user.add.title' : 'search.users') };
  }

  protected override createRows(): PersonInput[] {
    const { users = [], userGroups = [] } = this.viewConfig.skip ?? {};
    const people = listKnownPeople(users);
    if (!this.hasBoxes || !MandantConfig.getConfigValue('hasUserGroups')) return people;
    const left = new Set(userGroups.map(String));
    const groups = lookup('TreeStore')
      .getUserGroups()
      .filter(({ data }) => !left.has(data.userGroupCode));
    return [...groups.map(describeGroup), ...people];
  }

  private pick(index: number): void {
    const person = this.list.store.getAt(index)?.data;
    if (!person || this.hidden) return;
    this.hide();
    this.viewConfig.onSelectUser?.(person);
  }

  // ---------------------------------------------------------------------------------------- somebody by address

  /** Where an organisation keeps to itself, only its administrators bring in others. */
  protected override createTopElements(): Component[] {
    if (!this.hasBoxes || (MandantConfig.getConfigValue('isIsolated') && !isTenantAdmin())) return [];
    this.email = TextField.create({
      name: 'email',
      inputType: 'email',
      placeHolder: text('emailAddress'),
      autoComplete: false,
      listeners: { keyup: () => this.showChosen(), change: () => this.showChosen() },
    });
    const box = Component.create({ cls: 'selectBox' });
    return [Container.create({ cls: 'personByEmail', items: [box, this.email] })];
  }

  private getTypedAddress(): string {
    const address = this.email?.getValue().trim() ?? '';
    return validateEmail(address) ? address : '';
  }

  protected override getChosen(): Map<object, Chosen> {
    const chosen = super.getChosen();
    const address = this.getTypedAddress();
    if (address) chosen.set(TYPED, { name: address, image: new User(undefined, address).getPicture() });
    return chosen;
  }

  protected override showChosen(): void {
    this.email?.owner?.el.classList.toggle('selected', this.getTypedAddress() !== '');
    super.showChosen();
  }

  protected override removeChosen(key: object): void {
    if (key !== TYPED) {
      super.removeChosen(key);
      return;
    }
    this.email?.setValue('');
    this.showChosen();
  }

  // ------------------------------------------------------------------------------------------------- inviting

  protected override onAction(): void {
    const { onAction } = this.viewConfig;
    const submit = (params?: Params): void => this.submit(params);
    if (onAction) {
      onAction(this.getCodes('userGroupCode'), submit);
      return;
    }
    alert({
      title: this.getTitle().bottom,
      msg: text('usergroup.users.add.alert.text'),
      returnFunction: { fn: (answer) => answer === 'yes' && submit() },
    });
  }

  private getCodes(field: 'userCode' | 'userGroupCode'): string[] {
    return this.list.getSelectedRecords().flatMap(({ data }) => data[field] || []);
  }

  private submit(extraParams?: Params): void {
    const { actionConfig } = this.viewConfig;
    if (!actionConfig) return;
    const { target, params } = actionConfig.defaults;
    const chosen = { ...this.getChosenParams(), ...extraParams, action: 'add' };
    this.send(`${target}Data`, { ...chosen, ...params }, actionConfig.callback);
  }

  private getChosenParams(): Params {
    const address = this.getTypedAddress();
    const users: object[] = this.getCodes('userCode').map((userCode) => ({ userCode }));
    if (address) users.push({ name: address.split('@')[0], id: address });
    const groups = this.getCodes('userGroupCode');
    return {
      ...(users.length > 0 && { users: JSON.stringify(users) }),
      ...(groups.length > 0 && { groups: JSON.stringify(groups) }),
    };
  }
}

registerView('panelSheetServerUser', ViewSheetServerUser);
registerView('panelPopupServerUser', ViewSheetServerUser);
