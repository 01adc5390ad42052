/*
 * Lays out a sheet with a list of rows and, where several can be marked, a strip of the chosen
 * ones and a button that acts on them. A subclass supplies the title, the rows and the action.
 * Each change of the selection runs showChosen, which reads getChosen and redraws strip and
 * button. For sending there is send, which blocks the sheet during the request and hides it after
 * a success.
 */
import '../toolkit/select-box.css';
import './choice.css';
import { Button } from '../base/button.ts';
import type { Component } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { cleanMarkup, markup } from '../base/markup.ts';
import { lookup } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import type { PeopleAnswer } from '../core/protocol.ts';
import type { Params } from '../net/request.ts';
import { createCloseButton } from '../toolkit/bar-button.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { type Title, Toolbar } from '../toolkit/title-toolbar.ts';
import { type Chosen, ChosenRows } from './chosen-rows.ts';
import { type PersonInput, PersonList, type PersonRecord } from './person-list.ts';

const TIMEOUT = 600_000;

/** Rows are marked, gathered above a large button, and sent together. A failure leaves everything as it was. */
export abstract class ChooserSheet extends Sheet {
  override layout = 'fit' as const;
  /**
   * Four fifths of the window's height, but at most 720: a window of 800 gives 640, one of 1000
   * gives 720. It is worked out once for each sheet and doesn't follow a later resize.
   */
  override tabletHeight = Math.min(720, Math.round(window.innerHeight * 0.8));
  declare list: PersonList;
  /** false: a tap picks a row. */
  protected hasBoxes = true;
  /**
   * This and the button stay undefined if addSubmitBar doesn't run, hence the optional calls on
   * both.
   */
  private strip?: ChosenRows<object>;
  private submitButton?: Button;

  /**
   * Asked during initComponent and again at each change of the selection, so it must be able to
   * answer that early and may not have side effects that add up.
   */
  protected abstract getTitle(): Title & { bottom: string };
  /**
   * Called once, when this.list exists but is still empty.
   */
  protected abstract createRows(): PersonInput[];
  /** What the button does. */
  protected abstract onAction(): void;

  protected override initComponent(): void {
    super.initComponent();
    const { top = '', bottom } = this.getTitle();
    const close = createCloseButton(() => this.hide());
    this.addDocked(Toolbar.create({ titleTop: top, titleBottom: bottom, left: [close] }));
  }

  override initComponentContent(): void {
    const { hasBoxes } = this;
    const topElement = this.createTopElements();
    // The subclass's list config is spread last, so it can replace any of the settings above it.
    this.list = PersonList.create({
      multiSelect: hasBoxes,
      simpleSelect: hasBoxes,
      disableSelection: !hasBoxes,
      clearSelectionOnDeactivate: false,
      topElement,
      ...this.getListConfig(),
    });
    const rows = this.createRows();
    // Top elements alone are reason enough for the bar, even without rows. It needs this.list for
    // its listener, so the list has to be created first.
    if (hasBoxes && (rows.length > 0 || topElement.length > 0)) this.addSubmitBar();
    this.add(this.list);
    this.list.load(rows);
    super.initComponentContent();
  }

  protected createTopElements(): Component[] {
    return [];
  }

  protected getListConfig(): { emptyText?: string; hasSearchField?: boolean } {
    return {};
  }

  private addSubmitBar(): void {
    this.strip = ChosenRows.create<ChosenRows<object>>({ dock: 'bottom', onRemove: (key) => this.removeChosen(key) });
    this.submitButton = Button.create({
      text: this.getTitle().bottom,
      ui: 'confirm',
      cls: 'kv-button-big',
      disabled: true,
      handler: () => this.onAction(),
    });
    this.addDocked(Container.create({ dock: 'bottom', cls: 'choiceBar', items: [this.submitButton] }), this.strip);
    this.list.addListener('selectionchange', () => this.showChosen());
  }

  // ------------------------------------------------------------------------------------------------- what is chosen

  protected getChosen(): Map<object, Chosen> {
    // The record itself is the key, which lets removeChosen hand it straight back to the selection
    // model.
    return new Map(this.list.getSelectedRecords().map((record) => [record, record.data]));
  }

  /**
   * Takes the key for a record of the list. A subclass whose getChosen adds other keys has to
   * handle those here itself.
   */
  protected removeChosen(key: object): void {
    this.list.getSelectionModel().doDeselect([key as PersonRecord]);
  }

  /**
   * Runs by itself only when the list's selection changes; a subclass that gathers choices
   * elsewhere has to call it.
   */
  protected showChosen(): void {
    const chosen = this.getChosen();
    const { bottom } = this.getTitle();
    this.strip?.showRows(chosen);
    this.submitButton?.setDisabled(chosen.size === 0);
    this.submitButton?.setText(chosen.size > 0 ? `${bottom} (${chosen.size})` : bottom);
  }

  protected send(url: string, params: Params, onSuccess?: () => void): void {
    this.submitButton?.setLoading(true);
    this.setWaiting(true);
    lookup('TreeStore').synchronize({
      url,
      params,
      timeout: TIMEOUT,
      callbackFunction: (answer) => {
        // Errors are shown even after a success, and both they and onSuccess come before the check
        // for a destroyed sheet. onSuccess therefore can't rely on the sheet still being there,
        // and it may destroy the sheet itself.
        this.showErrors(answer);
        if (answer.success) onSuccess?.();
        if (this.isDestroyed) return;
        this.submitButton?.setLoading(false);
        this.setWaiting(false);
        if (answer.success) this.hide();
      },
    });
  }

  /** Some may have been added, others not. */
  private showErrors({ errors }: PeopleAnswer): void {
    if (!errors?.length) return;
    const lines = errors.map(({ message }) => markup`<div>${cleanMarkup(message)}</div>`);
    alert({ title: this.getTitle().bottom, msg: markup`${lines}`, ui: 'decline' });
  }
}
