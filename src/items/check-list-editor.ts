/*
 * Lets the user name a check list and add, remove and reorder its entries, then sends the result
 * to the server. The entries are records in a store sorted by `position`, and the code keeps these
 * positions running from 0 without gaps. Each edit of the entries ends in `onEntriesChanged`,
 * which updates the buttons and fires `valid` for whoever shows the save button. The texts added
 * and removed are noted along the way and sent together with the full list. `close` is fired once
 * the server has accepted a save or a deletion.
 */
import '../toolkit/glyphs.css';
import '../toolkit/select-box.css';
import './check-list-editor.css';
import { Button } from '../base/button.ts';
import type { Code } from '../base/code.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { tellFailure } from '../core/failures.ts';
import { createInsertId } from '../core/helpers.ts';
import type { CheckList } from '../core/protocol.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text } from '../core/texts.ts';
import { ModelGeneric } from '../model/list-records.ts';
import type { ClientAnswer } from '../net/request.ts';
import type { FloatingPanel } from '../toolkit/floating-panel.ts';
import { List } from '../toolkit/list.ts';
import { TextField } from '../toolkit/text-field.ts';

export interface CheckListViewConfig {
  itemCode: Code;
  /** A copy, which the editor changes; a new list without it. */
  checklist?: CheckList;
  /** The item may have another list now. */
  onChangeItemFn?: (answer: ClientAnswer) => void;
}

interface EditorEvents extends ComponentEvents {
  /** Whether the list could be saved as it is. */
  valid: [isValid: boolean];
  close: [];
}

type EntryRecord = ModelGeneric<{ text: string; position: number }>;

/**
 * Stands for the id of a list that the server doesn't have yet.
 */
const NEW = -1;

/** Names a check list, and writes and orders its entries. */
export class CheckListEditor extends Container {
  declare readonly Events: EditorEvents;
  override cls = 'checkListEditor';
  viewConfig!: CheckListViewConfig;

  /**
   * Made once per editor, so saving again after a failure sends the same id.
   */
  private readonly insertId = createInsertId();
  /** The texts of entries that have come, and gone, since the editor was opened. */
  private readonly changes = { added: [] as string[], removed: [] as string[] };
  /**
   * Once true it stays so, even if the old name is typed in again after a save was sent.
   */
  private isRenamed = false;
  /**
   * Name and entries as they were on opening, in the form that `describe` gives.
   */
  private former = '';
  private readonly store = Store.create<Store<EntryRecord>>({
    model: ModelGeneric,
    sorters: [{ property: 'position' }],
    // The same heading for every record, so the list forms one group.
    getGroupString: () => text('checklist'),
  });
  private nameField!: TextField;
  private list!: List<EntryRecord>;
  private removeButton!: Button;
  private upButton!: Button;
  private downButton!: Button;

  protected override initComponent(): void {
    const { id = NEW, name = '', list = [] } = this.viewConfig.checklist ?? {};
    // An entry either has a text of its own or refers to one by id. The latter is turned into
    // words here, and a save sends it as plain text.
    const texts = list.map((entry) => ('text' in entry ? entry.text : text(entry.appres.id)));
    this.store.loadRecords(texts.map((entry, position) => ({ text: entry, position })));
    const isNew = Number(id) === NEW;
    // These calls also set the name field, the buttons and the list, which `describe` and
    // `updateButtons` below rely on.
    this.items = [this.createNameRow(name, isNew), this.createButtons(), this.createList()];
    super.initComponent();
    // Read back from the field and the store instead of the configuration, so that later
    // comparisons are between like and like.
    this.former = this.describe();
    this.updateButtons();
  }

  private createNameRow(name: string, isNew: boolean): Container {
    this.nameField = TextField.create({
      placeHolder: text('checklist.name'),
      value: name,
      required: true,
      maxLength: MOST_LETTERS.checkListName,
      autoCapitalize: true,
      listeners: { keyup: () => this.validate(), change: () => this.validate() },
    });
    const remove = Button.create({
      text: text('checklist.delete'),
      ui: 'decline',
      hidden: isNew,
      handler: () => this.send({ action: 'removechecklist' }),
    });
    return Container.create({ cls: 'checkListName', items: [this.nameField, remove] });
  }

  private createButtons(): Container {
    this.removeButton = Button.create({ text: text('delete'), ui: 'decline', handler: () => this.removeEntry() });
    const add = Button.create({ text: text('add'), ui: 'confirm', handler: () => this.askForEntry() });
    this.upButton = Button.create({ cls: 'moveUp', ariaLabel: text('list.moveUp'), handler: () => this.move(-1) });
    this.downButton = Button.create({ cls: 'moveDown', ariaLabel: text('list.moveDown'), handler: () => this.move(1) });
    return Container.create({
      cls: 'checkListButtons',
      items: [this.removeButton, add, this.upButton, this.downButton],
    });
  }

  private createList(): List<EntryRecord> {
    this.list = List.create<List<EntryRecord>>({
      cls: 'ux-list ux-standard-list ux-standard-list-small',
      store: this.store,
      grouped: true,
      allowDeselect: true,
      deferEmptyText: false,
      emptyText: text('no.data.title'),
      itemTpl: ({ text: entry }) =>
        markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span><div class="ux-standard-list-content">${entry}</div></div>`,
      listeners: { selectionchange: () => this.updateButtons() },
    });
    return this.list;
  }

  // ------------------------------------------------------------------------------------------------------ entries

  private get selected(): EntryRecord | undefined {
    return this.list.getSelectedRecords()[0];
  }

  private updateButtons(): void {
    // -1 without a selection, which disables the three buttons. Of three entries, the one at 0
    // can't go up and the one at 2 can't go down.
    const place = this.selected ? this.store.indexOf(this.selected) : -1;
    this.removeButton.setDisabled(place < 0);
    this.upButton.setDisabled(place <= 0);
    this.downButton.setDisabled(place < 0 || place === this.store.getCount() - 1);
  }

  private askForEntry(): void {
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'confirm' },
      messages: {
        title: { text: text('checklist.newEntry') },
        textbox: { maxLength: MOST_LETTERS.checkListEntry, placeHolder: text('item.info.itemDecription') },
        hideOnMaskTap: false,
        buttonConfig: [
          {
            name: 'ADD',
            text: text('add'),
            ui: 'confirm',
            disabled: true,
            callback: (panel) => {
              // Several lines give several entries, and blank ones are skipped. The trimming is
              // for the test alone; the entry keeps its spaces.
              const lines = (panel as FloatingPanel).textarea?.getValue().split('\n') ?? [];
              for (const line of lines) if (line.trim()) this.addEntry(line);
            },
          },
          { text: text('back') },
        ],
        onCreateCallback: (panel) => {
          const { textarea } = panel as FloatingPanel;
          // The button starts out disabled, so this check is what makes it usable, and it locks it
          // again if the text is emptied.
          const check = (): void =>
            (panel as FloatingPanel).getButton('ADD')?.setDisabled(textarea?.getValue().trim() === '');
          textarea?.addListener({ keyup: check, change: check });
          textarea?.focus();
        },
      },
    });
  }

  private addEntry(entry: string): void {
    // The message may still be open when the editor is gone; what is added then is dropped.
    if (this.isDestroyed) return;
    // Goes to the end: with positions 0 to 2 taken, the count is 3. This holds only as long as
    // there are no gaps.
    this.store.add({ text: entry, position: this.store.getCount() });
    this.changes.added.push(entry);
    this.onEntriesChanged();
  }

  private removeEntry(): void {
    const { selected } = this;
    if (!selected) return;
    this.store.remove(selected);
    // An entry that was added and removed in the same session stands in both lists.
    this.changes.removed.push(selected.data.text);
    // Closes the gap. Without entry 1, the positions 0 and 2 become 0 and 1; otherwise the next
    // entry added would get 2 a second time.
    this.store.each((record, position) => record.set('position', position));
    this.onEntriesChanged();
  }

  private move(by: 1 | -1): void {
    const { selected } = this;
    const place = selected ? this.store.indexOf(selected) : -1;
    const other = this.store.getAt(place + by);
    // Both have to be checked: without a selection `place` is -1, and moving down would find the
    // first entry as `other`.
    if (!selected || !other) return;
    // The two swap positions: moving the entry at 2 up gives it 1 and its neighbour 2. Sorting
    // then has to come before the buttons are updated, as they go by the place in the store.
    selected.set('position', place + by);
    other.set('position', place);
    this.store.sort();
    this.onEntriesChanged();
  }

  private onEntriesChanged(): void {
    this.updateButtons();
    this.validate();
  }

  /** Whether something would be lost if it was closed now. */
  hasUnsavedValues(): boolean {
    // Compares results, not steps, so an entry moved down and up again leaves nothing to save.
    return this.describe() !== this.former;
  }

  private describe(): string {
    return JSON.stringify([this.nameField.getValue(), this.getTexts()]);
  }

  private getTexts(): string[] {
    return this.store.records.map(({ data }) => data.text);
  }

  private validate(): void {
    // A name of spaces alone doesn't count, nor does a list without entries. Opening the editor
    // doesn't call this, so whoever listens has to choose the first state.
    this.fireEvent('valid', this.nameField.getValue().trim() !== '' && this.store.getCount() > 0);
  }

  // ------------------------------------------------------------------------------------------------------- saving

  save(): void {
    // A new list has no former name, so its name is reported as changed.
    const { id = NEW, name: formerName } = this.viewConfig.checklist ?? {};
    const name = this.nameField.getValue();
    // Once sent, another name may stand there already.
    this.isRenamed ||= name !== formerName;
    const checklist = {
      id,
      name,
      list: this.getTexts().map((entry) => ({ text: entry })),
      ...this.changes,
      changedFields: this.isRenamed ? ['name'] : [],
    };
    this.send({ action: 'addchecklist', checklist: JSON.stringify(checklist), insertId: this.insertId });
  }

  private send(params: Record<string, unknown>): void {
    // Taken before sending, so the answer reaches the handler that was set at that time.
    const { itemCode, onChangeItemFn } = this.viewConfig;
    lookup('TreeStore').synchronize({
      url: 'itemData',
      params: { ...params, ic: itemCode },
      wait: { target: this },
      callbackFunction: (answer) => {
        if (answer.success) this.fireEvent('close');
        else tellFailure(answer);
        // Called after a failure too, and after `close`, so the handler can't count on the editor
        // still being there.
        onChangeItemFn?.(answer);
      },
    });
  }
}
