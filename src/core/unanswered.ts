import { alert, takeAnswer } from './alert.ts';
import { App } from './app.ts';
import { type SentEntry, withTyped } from './returned-text.ts';
import { text } from './texts.ts';

/** Nobody has said that what the user asked for can't be. Without a connection he has been told already. */
export function tellUnanswered(): void {
  if (!App.config.hasConnection) return;
  alert({ title: text('unanswered.title'), msg: text('unanswered.msg'), ui: 'decline' });
}

let openQuestions = 0;

/** Whether the user still has to say if something is sent again. With the page it would be lost. */
export const isAskingToTryAgain = (): boolean => openQuestions > 0;

/**
 * For whoever has left the screen on which he could send it again: that does nothing twice. Without `notSaved`, it may
 * have been done all the same. `sent` tells him what it is about.
 */
export function askToTryAgain(
  callback: (isWanted: boolean) => void,
  notSaved?: string,
  sent?: SentEntry,
  unsure = text('item.tracking.record.stop.unanswered.text'),
): void {
  const { myUserCode } = App.config;
  // Whoever logs in after him sends nothing in his place.
  const { answer, onCreateCallback } = takeAnswer((isWanted) =>
    callback(isWanted && App.config.myUserCode === myUserCode),
  );
  alert({
    ui: 'decline',
    title: sent?.title || text(notSaved ? 'general.missing.connection.title' : 'unanswered.title'),
    msg: withTyped(notSaved ?? unsure, sent?.typed),
    // He has to know, whatever screen comes next.
    force: true,
    onCreateCallback: (panel) => {
      openQuestions++;
      panel.addListener('destroy', () => openQuestions--);
      onCreateCallback(panel);
    },
    returnFunction: { textYes: text('try.again'), fn: (given) => answer(given === 'yes') },
  });
}
