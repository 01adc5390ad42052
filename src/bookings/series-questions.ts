import { dispatch } from '../base/registry.ts';
import { AND_LATER, CHANGE_AND_LATER, ONLY_THIS } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import type { OptionSheetButton } from '../shell/option-sheet.ts';

/** A later time of a series is changed together with all that follow it. */
export function askForChange(change: (mode: number) => void): void {
  const handler = (): void => change(CHANGE_AND_LATER);
  ask('item.shares.option.repeat.change.title', [
    { text: text('item.shares.save.allInFuture'), handler, ui: 'decline' },
  ]);
}

/** Which times of a series are deleted. */
export function askForDeletion(remove: (mode: number) => void): void {
  ask('item.shares.option.repeat.delete.title', [
    { text: text('item.shares.delete.allInFuture'), handler: () => remove(AND_LATER), ui: 'decline' },
    { text: text('item.shares.delete.onlyOne'), handler: () => remove(ONLY_THIS) },
  ]);
}

function ask(title: string, elements: OptionSheetButton[]): void {
  const config = { title: text(title), elements, cancel: true };
  dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config });
}
