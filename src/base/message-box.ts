import './message-box.css';
import { Button } from './button.ts';
import { Component } from './component.ts';
import { Container } from './container.ts';
import { type MarkupValue, setContent } from './markup.ts';
import { Observable } from './observable.ts';

export interface MessageBoxButton {
  text: MarkupValue;
  /** What the answer function is given; without it the text in small letters. */
  itemId?: string;
  ui?: string;
}

export interface MessageBoxConfig {
  title?: MarkupValue;
  msg?: MarkupValue;
  /** Without any there is one that says "OK". */
  buttons?: MessageBoxButton[];
  /** Is given the button's id, and what was written into a prompt. */
  fn?: (buttonId: string, value: string) => void;
  /** Asks for a line of text, or for a longer text with `multiLine`. */
  prompt?: boolean;
  multiLine?: boolean;
  value?: string;
}

interface MessageBoxEvents {
  beforeshow: [box: MessageBox];
  show: [box: MessageBox];
  hide: [box: MessageBox];
}

/** The application says them in the user's language. */
export const messageBoxTexts = { ok: () => 'OK', yes: () => 'Yes', no: () => 'No' };

/** Shows one message over everything else and waits for an answer. */
class MessageBox extends Observable<MessageBoxEvents> {
  /** What is shown now. */
  config: MessageBoxConfig = {};
  private panel?: MessagePanel;

  /** Shows a message; one that is shown already goes without an answer. */
  show(config: MessageBoxConfig): this {
    this.hide();
    this.config = config;
    const panel = MessagePanel.create({ config, onAnswer: (id) => this.answer(id) });
    this.panel = panel;
    this.fireEvent('beforeshow', this);
    panel.show('pop');
    panel.focus();
    this.fireEvent('show', this);
    return this;
  }

  /** A question with yes and no; their ids are "yes" and "no". */
  confirm(title: MarkupValue, msg: MarkupValue, fn: (buttonId: string) => void): this {
    const buttons = [
      { text: messageBoxTexts.yes(), itemId: 'yes' },
      { text: messageBoxTexts.no(), itemId: 'no' },
    ];
    return this.show({ title, msg, buttons, fn });
  }

  get isShown(): boolean {
    return this.panel !== undefined;
  }

  /** Changes the text of the message that is shown; an empty one takes no room. */
  updateText(text: MarkupValue): this {
    this.panel?.setMessage(text);
    return this;
  }

  /** Closes the message without an answer. */
  hide(): void {
    const { panel } = this;
    if (!panel) return;
    this.panel = undefined;
    panel.addListener('hide', () => {
      panel.destroy();
      this.fireEvent('hide', this);
    });
    panel.hide();
  }

  /** The way back: answers for the user when there is an answer that changes nothing. */
  dismiss(): void {
    this.panel?.dismiss();
  }

  private answer(id: string): void {
    const { config, panel } = this;
    if (!panel) return;
    const { value } = panel;
    this.hide();
    config.fn?.(id, value);
  }
}

export const messageBox = new MessageBox();

const HARMLESS_ANSWERS = ['cancel', 'no'];

/** One message may still fade while the next one comes, so their elements need names of their own. */
let panelCount = 0;

class MessagePanel extends Component {
  override baseCls = 'x-msgbox';
  override cls = 'noTabletPadding';
  override role = 'alertdialog';
  override floating = true;
  override modal = true;
  override centered = true;
  override hidden = true;
  config: MessageBoxConfig = {};
  onAnswer: (id: string) => void = () => {};

  private readonly titleId = `x-msgbox-title-${++panelCount}`;
  private message = document.createElement('div');
  private input?: HTMLInputElement | HTMLTextAreaElement;
  private buttons!: Container;

  get value(): string {
    return this.input?.value ?? '';
  }

  protected override initComponent(): void {
    super.initComponent();
    const { title, msg, prompt, multiLine, value, buttons } = this.config;
    if (title) this.el.append(this.createTitle(title));
    this.message.className = 'x-msgbox-text';
    this.message.id = `x-msgbox-text-${panelCount}`;
    this.el.setAttribute('aria-describedby', this.message.id);
    this.el.append(this.message);
    this.setMessage(msg);
    if (prompt || multiLine) this.addInput(multiLine ? 'textarea' : 'input', value);
    this.addButtons(buttons?.length ? buttons : [{ text: messageBoxTexts.ok(), itemId: 'ok' }]);
    this.listen(this.el, 'keydown', (event) => this.onKeyDown(event));
  }

  private createTitle(title: MarkupValue): HTMLElement {
    const el = document.createElement('div');
    el.className = 'x-msgbox-title';
    el.id = this.titleId;
    setContent(el, title);
    this.el.setAttribute('aria-labelledby', el.id);
    return el;
  }

  private addInput(tag: 'input' | 'textarea', value = ''): void {
    this.input = document.createElement(tag);
    this.input.className = 'x-msgbox-input';
    this.input.value = value;
    this.input.setAttribute('aria-labelledby', this.titleId);
    this.el.append(this.input);
  }

  private addButtons(buttons: MessageBoxButton[]): void {
    const items = buttons.map(({ text, itemId, ui }) => {
      const button = Button.create({ text, ui, data: itemId, handler: () => this.onAnswer(String(button.data)) });
      button.data ??= button.el.textContent.trim().toLowerCase();
      return button;
    });
    this.buttons = Container.create({ baseCls: 'x-msgbox-buttons', items });
    this.buttons.owner = this;
    this.el.append(this.buttons.el);
  }

  setMessage(text: MarkupValue): void {
    setContent(this.message, text ?? '');
    this.message.hidden = !this.message.hasChildNodes();
  }

  /** The keyboard begins where an answer can do no harm. */
  focus(): void {
    const { items } = this.buttons;
    const first = this.input ?? (items.length === 1 ? items[0]?.el : undefined);
    first?.focus({ preventScroll: true });
  }

  private onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Escape') this.dismiss();
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) this.confirm();
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  dismiss(): void {
    const ids = this.buttons.items.map((button) => String(button.data));
    const harmless = ids.length === 1 ? ids[0] : ids.find((id) => HARMLESS_ANSWERS.includes(id));
    if (harmless) this.onAnswer(harmless);
  }

  /** Enter in a line of text: the first button that isn't the way back. */
  private confirm(): void {
    const ids = this.buttons.items.map((button) => String(button.data));
    const id = ids.find((other) => !HARMLESS_ANSWERS.includes(other));
    if (id) this.onAnswer(id);
  }

  protected override onDestroy(): void {
    this.buttons.destroy();
    super.onDestroy();
  }
}
