import { registered } from '../base/registry.ts';

const getShown = () => registered('viewport')?.getActiveView();

/**
 * For what comes up over the page with an answer: tells whether the user is still on the screen where he asked for it.
 * Whoever has gone on meanwhile isn't interrupted.
 */
export function watchScreen(): () => boolean {
  const screen = getShown();
  return () => getShown() === screen;
}
