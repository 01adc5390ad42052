/*
 * Plays one failed and one successful send of the same cost entry through the real cost
 * controller, with fakes for the store, the messages and the form. The form is marked as left and
 * destroyed, so the second send has to start from the button of the message.
 */
import { expect, test, vi } from 'vitest';
import { dispatch } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { TemporaryUploads } from '../components/pictures/temporary-uploads.ts';
import { App } from '../core/app.ts';
import { loadTexts } from '../core/testing/texts.ts';
import { CostsDetailsModel } from '../model/cost.ts';
import { Item } from '../model/item.ts';
import type { ClientAnswer } from '../net/request.ts';
import './cost-controller.ts';

test('an entry whose form was left can be sent again when no answer has come, and is the same one', () => {
  loadTexts();
  App.config.appStatus = 2;
  const item = new Item({ itemCode: 10 });
  const answers: ClientAnswer[] = [{ success: false, noAnswer: true }, { success: true }];
  // Calls back at once, so each send is over before the next line of the test. The answers go out
  // in order: none at first, then success.
  const synchronize = vi.fn(({ callbackFunction }) => callbackFunction(answers.shift()));
  const showMessages = vi.fn();
  registerFake('TreeStore', { getItem: () => item, synchronize, rotate: vi.fn() });
  registerFake('controllerInstructions', { showMessages });
  const form = { isLeft: true, isDestroyed: true, setSaving: vi.fn(), setDeleting: vi.fn(), leave: vi.fn() };
  dispatch({
    controller: 'controllerCosts',
    action: 'save',
    data: new CostsDetailsModel({ itemCode: 10, value: 90, valuta: new Date(), insertId: 'fuel' }),
    view: { ...form, uploads: new TemporaryUploads() },
  });
  const [{ text, buttonConfig }] = showMessages.mock.lastCall?.[0].messages ?? [];
  expect(text).toContain('nothing is entered twice');
  buttonConfig[0].callback();
  // The second send carries the insertId of the first, not a fresh one.
  expect(synchronize.mock.calls.map(([{ params }]) => params.insertId)).toEqual(['fuel', 'fuel']);
  expect(showMessages).toHaveBeenCalledOnce();
  expect(form.leave).not.toHaveBeenCalled();
});
