import type { Component } from '../base/component.ts';
import { dispatch } from '../base/registry.ts';
import type { InstructionMessage, MessageTarget } from '../core/instruction-message.ts';
import { textMarkup } from '../core/texts.ts';

/** Explains the overview of an item's costs, each part once on this device. */
export function showOverviewHints(list: HTMLElement, addButton: MessageTarget): void {
  const hint = (title: string, text: string, showByEl?: MessageTarget): InstructionMessage => ({
    instructionKey: text,
    title: { text: textMarkup(title) },
    text: textMarkup(text),
    showByEl,
  });
  const at = (selector: string): MessageTarget => ({
    fn: () => list.querySelector<HTMLElement>(selector),
    highlight: 'box',
  });
  showHints([
    hint('item.costs.title', 'app.demo.viewItemCosts1.msg'),
    hint('item.costs.yourBalance', 'app.demo.viewItemCosts3.msg', at('.totalBalance')),
    hint('app.demo.viewItemCosts2.title', 'app.demo.viewItemCosts2.msg', at('.totalValue')),
    hint('app.demo.viewItemCosts4.title', 'app.demo.viewItemCosts4.msg', at('.totalSavings')),
    hint('item.costs.title', 'item.costs.newestItem.info', at('.newestItem')),
    hint('item.active.title', 'item.active.costs.info', at('.activeItem')),
    hint('archived', 'item.archived.info', at('.archivedItem')),
    hint('app.demo.viewItemCosts5.title', 'app.demo.viewItemCosts5.msg', addButton),
  ]);
}

function showHints(messages: InstructionMessage[]): void {
  const defaults = { highlight: 'mask', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
}

/** Explains whose entries the buttons show: on the user's own list, or on that of somebody else. */
export function showPersonHints(buttons: ReadonlyMap<string, MessageTarget>, name?: string): void {
  const [prefix, key, choices] =
    name === undefined
      ? ['item.costs.details.list.button.', 'viewItemCostsDetailsMe1', { me: 'me.', all: 'all.' }]
      : [
          'item.costs.details.list.button.foreign.',
          'viewItemCostsDetailsForeign1',
          { person: '', me: 'me.', all: 'all.' },
        ];
  const hints = Object.entries(choices as Record<string, string>).map(([choice, part], index): InstructionMessage => {
    const write = (what: string) => textMarkup(`${prefix}${part}info.${what}`, [name]);
    return {
      instructionKey: `${key}${index + 1}`,
      title: { text: write('title') },
      text: write('text'),
      showByEl: buttons.get(choice) ?? { fn: () => null },
    };
  });
  showHints(hints);
}

/** What the question marks of the form tell of its fields. Those that aren't there now are left out. */
export function showFieldHelp(fields: [title: string, help: string, field: Component | undefined][]): void {
  showHints(
    fields.map(([title, help, field]) => ({
      title: { text: textMarkup(title) },
      text: textMarkup(`app.help.expenses.${help}`),
      showByEl: { fn: () => field, highlight: 'box' },
    })),
  );
}
