/*
 * Builds the hints for the costs overview and hands them to the instructions controller in one
 * dispatch, in the order of the array. The first has no target, the last points at the add button,
 * and those between point at parts of the list.
 */
import { dispatch } from '../base/registry.ts';
import type { InstructionMessage, MessageTarget } from '../core/instruction-message.ts';
import { textMarkup } from '../core/texts.ts';

/** Explains the overview of an item's costs, each part once on this device. */
export function showOverviewHints(list: HTMLElement, addButton: MessageTarget): void {
  // The text id is also the key of the hint, so giving it another id makes it a new hint.
  const hint = (title: string, text: string, showByEl?: MessageTarget): InstructionMessage => ({
    instructionKey: text,
    title: { text: textMarkup(title) },
    text: textMarkup(text),
    showByEl,
  });
  // The element is looked up when fn is called, not here, so a list redrawn in between still gives
  // its current element. A part that isn't there gives null.
  const at = (selector: string): MessageTarget => ({
    fn: () => list.querySelector<HTMLElement>(selector),
    highlight: 'box',
  });
  const messages = [
    hint('item.costs.title', 'app.demo.viewItemCosts1.msg'),
    hint('item.costs.yourBalance', 'app.demo.viewItemCosts3.msg', at('.totalBalance')),
    hint('app.demo.viewItemCosts2.title', 'app.demo.viewItemCosts2.msg', at('.totalValue')),
    hint('app.demo.viewItemCosts4.title', 'app.demo.viewItemCosts4.msg', at('.totalSavings')),
    hint('item.costs.title', 'item.costs.newestItem.info', at('.newestItem')),
    hint('item.active.title', 'item.active.costs.info', at('.activeItem')),
    hint('archived', 'item.archived.info', at('.archivedItem')),
    hint('app.demo.viewItemCosts5.title', 'app.demo.viewItemCosts5.msg', addButton),
  ];
  const defaults = { highlight: 'mask', ui: 'confirm' } as const;
  dispatch({ controller: 'controllerInstructions', action: 'showMessages', defaults, messages });
}
