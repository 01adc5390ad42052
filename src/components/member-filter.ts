import './member-filter.css';
import { type Code, sameCode } from '../base/code.ts';
import { Container } from '../base/container.ts';
import type { ActiveElement } from '../base/panel-lifecycle.ts';
import type { AnyRecord } from '../base/record.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { Item } from '../model/item.ts';
import type { StorePeriodical } from '../model/paged-store.ts';
import { ItemIcon } from './item-icon.ts';
import { getMemberPicture } from './member-row.ts';

const ALL = 1;

type Choice = 'person' | 'me' | 'all';

/** A record says whose it is. */
export type MemberRecord = AnyRecord & { data: { userCode?: Code } };

/** Buttons above the records of one member: his own, those that he shares with the user, or all that concern him. */
export class MemberFilter<R extends MemberRecord> extends Container {
  override cls = 'memberFilter';
  userCode!: Code;
  store!: StorePeriodical<R, Item>;
  /** Whether somebody has a part in a record that may be another's. */
  concerns!: (record: R, userCode?: Code) => boolean;
  /** Where the device remembers whether all were listed. */
  memory!: string;
  /** The user may have scrolled on: as many records stay in the list. */
  private isFilled = false;
  private readonly buttons = new Map<Choice, ItemIcon>();

  private get isMine(): boolean {
    return sameCode(this.userCode, App.config.myUserCode);
  }

  private get userName(): string {
    return lookup('TreeStore').getUser(this.userCode)?.name ?? '';
  }

  protected override initComponent(): void {
    super.initComponent();
    if (!this.isMine) this.addButton('person', this.userName, { image: getMemberPicture(this.userCode) });
    this.addButton('me', text('me'), { image: getMemberPicture(App.config.myUserCode) });
    this.addButton('all', text('all'), { mask: getImageUrl('button_all.png') });
  }

  private addButton(choice: Choice, label: string, picture: { image?: string; mask?: string }): void {
    const button = ItemIcon.create({
      cls: 'memberChoice',
      text: label,
      size: { width: 88, height: 76 },
      clickFunction: () => this.choose(choice),
      ...picture,
    });
    this.buttons.set(choice, button);
    this.add(button);
  }

  /** Lists the records of a balance period up to where the user was. Answers whether there are any. */
  fill(item: Item, { fromPeriod, activeElement }: { fromPeriod?: Date; activeElement?: ActiveElement }): boolean {
    const { store } = this;
    const position = activeElement ?? (this.isFilled ? { activePage: store.activePage } : null);
    // What is shown again is looked for among all records.
    store.clearFilter(true, false);
    store.initData(item, fromPeriod, position);
    this.isFilled = true;
    const isEmpty = store.getRawCount() === 0;
    this.setVisible(!isEmpty, false);
    if (!isEmpty) this.chooseLast();
    return !isEmpty;
  }

  /** What was listed last, on any member's list. */
  private chooseLast(): void {
    const isAll = Number(StoreLocalStorage.getItem(this.memory) ?? 0) === ALL;
    this.choose(isAll ? 'all' : this.isMine ? 'me' : 'person');
  }

  private choose(choice: Choice): void {
    for (const [name, { el }] of this.buttons) {
      el.classList.toggle('selected', name === choice);
      el.ariaPressed = String(name === choice);
    }
    this.store.changeFilter(this.getFilter(choice));
    StoreLocalStorage.setItem(this.memory, choice === 'all' ? ALL : 0);
  }

  private getFilter(choice: Choice): (record: R) => boolean {
    const { userCode, isMine, concerns } = this;
    const { myUserCode } = App.config;
    const isOwn = (record: R): boolean => sameCode(record.data.userCode, userCode);
    if (choice === 'all') return (record) => isOwn(record) || concerns(record, userCode);
    if (choice === 'me' && !isMine) return (record) => isOwn(record) && concerns(record, myUserCode);
    return isOwn;
  }

  /** Explains each button once, whatever the records are. */
  showHints(): void {
    const { isMine } = this;
    const prefix = `item.costs.details.list.button.${isMine ? '' : 'foreign.'}`;
    const messages = [...this.buttons].map(([choice, showByEl], index): InstructionMessage => {
      const part = choice === 'person' ? '' : `${choice}.`;
      const write = (what: string) => textMarkup(`${prefix}${part}info.${what}`, [this.userName]);
      return {
        instructionKey: `viewItemCostsDetails${isMine ? 'Me' : 'Foreign'}1${index + 1}`,
        title: { text: write('title') },
        text: write('text'),
        showByEl,
      };
    });
    const defaults = { highlight: 'mask', ui: 'confirm' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
  }
}
