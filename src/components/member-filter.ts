import './member-filter.css';
import { type Code, sameCode } from '../base/code.ts';
import { Container } from '../base/container.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { App } from '../core/app.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { ItemIcon } from './item-icon.ts';

const ALL = 1;

type Choice = 'person' | 'me' | 'all';

/** Whose a record is, and whom else it concerns. */
export interface RecordPeople<R> {
  isBy(record: R, userCode?: Code): boolean;
  concerns(record: R, userCode?: Code): boolean;
}

/** Buttons above the records of one member: his own, those that he shares with the user, or all that concern him. */
export class MemberFilter<R> extends Container {
  override cls = 'memberFilter';
  userCode!: Code;
  people!: RecordPeople<R>;
  /** Where the device remembers whether all were listed. */
  memory!: string;
  onFilter!: (filter: (record: R) => boolean) => void;
  private readonly buttons = new Map<Choice, ItemIcon>();

  private get isMine(): boolean {
    return sameCode(this.userCode, App.config.myUserCode);
  }

  private get userName(): string {
    return lookup('TreeStore').getUser(this.userCode)?.name ?? '';
  }

  protected override initComponent(): void {
    super.initComponent();
    const picture = (userCode?: Code): string =>
      lookup('TreeStore').getUser(userCode)?.getPicture() ?? getImageUrl('individual.png');
    if (!this.isMine) this.addButton('person', this.userName, { image: picture(this.userCode) });
    this.addButton('me', text('me'), { image: picture(App.config.myUserCode) });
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

  /** What was listed last, on any member's list. */
  chooseLast(): void {
    const isAll = Number(StoreLocalStorage.getItem(this.memory) ?? 0) === ALL;
    this.choose(isAll ? 'all' : this.isMine ? 'me' : 'person');
  }

  private choose(choice: Choice): void {
    for (const [name, { el }] of this.buttons) {
      el.classList.toggle('selected', name === choice);
      el.ariaPressed = String(name === choice);
    }
    this.onFilter(this.getFilter(choice));
    StoreLocalStorage.setItem(this.memory, choice === 'all' ? ALL : 0);
  }

  private getFilter(choice: Choice): (record: R) => boolean {
    const { userCode, isMine, people } = this;
    const { myUserCode } = App.config;
    const isOwn = (record: R): boolean => people.isBy(record, userCode);
    if (choice === 'all') return (record) => isOwn(record) || people.concerns(record, userCode);
    if (choice === 'me' && !isMine) return (record) => isOwn(record) && people.concerns(record, myUserCode);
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
