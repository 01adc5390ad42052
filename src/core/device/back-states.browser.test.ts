/*
 * Plays the browser's part for BackStates: each state is written into the history and announced by
 * a popstate event, while a mocked history.back only counts its calls.
 */
import { expect, test, vi } from 'vitest';
import { BackStates } from './back-states.ts';

test('the history goes back to where the page was loaded, but neither further nor while it is being loaded anew', () => {
  const back = vi.spyOn(history, 'back').mockImplementation(() => {});
  const { state } = history;
  const show = (backStep: number): void => {
    history.replaceState({ backStep }, '');
    window.dispatchEvent(new PopStateEvent('popstate'));
  };
  history.replaceState({ backStep: 1 }, '');
  const onBack = vi.fn();
  const states = new BackStates(onBack);
  states.setSteps(0, true);
  expect(back, 'below may lie another page').not.toHaveBeenCalled();
  // State 2 lies above the ground of 1 with no steps to serve, so align goes back; state 1 then
  // ends that return without another call.
  show(2);
  expect(back).toHaveBeenCalledTimes(1);
  show(1);
  expect(back).toHaveBeenCalledTimes(1);
  show(0);
  expect(back, 'the user leaves').toHaveBeenCalledTimes(2);
  expect(onBack).not.toHaveBeenCalled();
  window.dispatchEvent(new Event('beforeunload'));
  show(1);
  expect(back).toHaveBeenCalledTimes(2);
  back.mockRestore();
  history.replaceState(state, '');
});
