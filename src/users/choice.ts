/*
 * Holds one set of marks for several lists and sends it to the service. A select or deselect in a
 * list changes the marks, and its selectionchange then runs update, which carries them to the
 * other lists, the strip and the button. The button leads to the caller's onAction or to a
 * question, and from there to submit, which closes the screen after a success.
 */
import './choice.css';
import { Button } from '../base/button.ts';
import { Container } from '../base/container.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import type { MarkAll } from '../components/mark-all.ts';
import { alert } from '../core/alert.ts';
import { text } from '../core/texts.ts';
import type { Params } from '../net/request.ts';
import type { UserChooserConfig } from './chooser-config.ts';
import { ChosenRows } from './chosen-rows.ts';
import { type MarkedRow, Marks, TYPED } from './marks.ts';
import type { PersonList } from './person-list.ts';
import { tellRefused } from './refused-people.ts';
import type { TypedAddress } from './typed-address.ts';

const TIMEOUT = 600_000;

/** What is marked in the lists of a chooser: it stands in a strip at the bottom, and a large button sends it. */
export class Choice {
  readonly marks = new Marks();
  /** The field for somebody who is in no list. */
  email?: TypedAddress;
  /**
   * Each list is kept with its mark-all control, or undefined if it has none. A list takes itself
   * out when it is destroyed, so reselectSelected doesn't touch it any more.
   */
  private readonly lists = new Map<PersonList, MarkAll | undefined>();
  private readonly invitedSelection: ChosenRows<string>;
  private readonly buttonInvite: Button;

  constructor(private readonly screen: PanelLifecycle & { viewConfig: UserChooserConfig }) {
    this.invitedSelection = ChosenRows.create<ChosenRows<string>>({
      dock: 'bottom',
      onRemove: (key) => this.onRemoveUserFromSelection(key),
    });
    this.buttonInvite = Button.create({
      text: this.getButtonText(),
      ui: this.isAdding ? 'confirm' : 'decline',
      cls: 'kv-button-big',
      disabled: true,
      handler: () => this.onAction(),
    });
    const bar = Container.create({ dock: 'bottom', cls: 'choiceBar', items: [this.buttonInvite] });
    screen.addDocked(this.invitedSelection, bar);
  }

  private get isAdding(): boolean {
    return this.screen.viewConfig.action === 'add';
  }

  /**
   * The caller's lower title line wins over the standard text. With 3 marked, "Add" becomes "Add
   * (3)"; with none, the brackets are left off, which is also the form used as the title of
   * messages.
   */
  private getButtonText(count = 0): string {
    const { title, selectable } = this.screen.viewConfig;
    const key = `usergroup.${this.isAdding ? 'add' : 'remove'}.${selectable === 'items' ? 'item' : 'user'}`;
    const label = title?.bottom ?? text(key);
    return count > 0 ? `${label} (${count})` : label;
  }

  // ------------------------------------------------------------------------------------------------ marks and lists

  /** What is marked in one list is marked in all of them, and stays so whatever they show. */
  follow(list: PersonList, markAll?: MarkAll): void {
    this.lists.set(list, markAll);
    list.addListener('select', (_model, { data }) => this.marks.add(data));
    list.addListener('deselect', (_model, { data }) => this.marks.remove(data));
    list.addListener('selectionchange', () => this.update());
    list.addListener('destroy', () => this.lists.delete(list));
    // A list that joins late has to show what was marked before it came.
    this.reselectSelected();
  }

  /**
   * Brings every list in line with the marks: rows that are no longer marked are deselected first,
   * then the marked ones in its store are selected. Marks without a row in the store are left
   * alone, so they show again once a later call finds their rows.
   */
  reselectSelected(): void {
    for (const [list, markAll] of this.lists) {
      const model = list.getSelectionModel();
      const isMarked = ({ data }: (typeof list.store.records)[number]): boolean => this.marks.has(data);
      model.doDeselect(
        list.getSelectedRecords().filter((record) => !isMarked(record)),
        true,
      );
      const marked = list.store.records.filter((record) => record.data.selectable && isMarked(record));
      model.doSelect(marked, true, true);
      markAll?.update();
    }
  }

  setAddress(row?: MarkedRow): void {
    this.marks.remove({ userCode: TYPED, name: '' });
    // This update must come before the new row is added. The strip keeps the icon of any key that
    // is still there, so without it the icon of the former address would stay for the new one.
    this.update();
    if (!row) return;
    this.marks.add(row);
    this.update();
  }

  private onRemoveUserFromSelection(key: string): void {
    const row = this.marks.rows.get(key);
    if (!row) return;
    // A typed address is handed to its field to be emptied, and the method ends without touching
    // the marks or the strip itself.
    if (row.userCode === TYPED) {
      this.email?.empty();
      return;
    }
    this.marks.remove(row);
    this.update();
  }

  private update(): void {
    const { rows } = this.marks;
    this.reselectSelected();
    this.invitedSelection.showRows(rows);
    this.buttonInvite.setDisabled(rows.size === 0);
    this.buttonInvite.setText(this.getButtonText(rows.size));
  }

  // ---------------------------------------------------------------------------------------------------- sending them

  private onAction(): void {
    const { onAction, selectable } = this.screen.viewConfig;
    const submit = (extra?: { params?: Params }): void => this.submit(extra?.params);
    if (onAction) {
      // Only a strict false submits at once. After any other result, undefined included, nothing
      // is sent until the caller runs submit, to which he can give further params.
      if (onAction(this.marks.selection, submit) === false) submit();
      return;
    }
    alert({
      title: this.getButtonText(),
      msg: text(`usergroup.${selectable === 'items' ? 'items' : 'users'}.add.alert.text`),
      returnFunction: { fn: (answer) => answer === 'yes' && submit() },
    });
  }

  /** A failure leaves everything as it was. */
  private submit(extra?: Params): void {
    const { action, actionConfig = {} } = this.screen.viewConfig;
    const { defaults, callback } = actionConfig;
    this.setBusy(true);
    // Later params win over earlier ones of the same name: first the marks, then what the caller
    // added, then the action, and last the params of actionConfig.defaults.
    lookup('TreeStore').synchronize({
      url: `${defaults?.target}Data`,
      params: { ...this.marks.getParams(this.isAdding), ...extra, action, ...defaults?.params },
      timeout: TIMEOUT,
      callbackFunction: (answer) => {
        if (!this.screen.isDestroyed) this.setBusy(false);
        // Refusals are told after a failure and after a success alike, even if the screen is gone
        // by now.
        tellRefused(this.getButtonText(), answer);
        if (!answer.success) return;
        callback?.();
        // The callback may have destroyed the screen, so this is asked a second time before hiding
        // it or going back.
        if (this.screen.isDestroyed) return;
        if (callback) this.screen.hide();
        else this.screen.onBackAction();
      },
    });
  }

  private setBusy(isBusy: boolean): void {
    this.buttonInvite.setLoading(isBusy);
    this.invitedSelection.setDisabled(isBusy);
    this.screen.setWaiting(isBusy);
  }
}
