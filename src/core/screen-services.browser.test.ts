/*
 * Checks the services against fakes in the registry: how a question gets its answer, and how long
 * a screen can stop others from leading away from it. The import of the services for its side
 * effect registers them, so they can be looked up here.
 */
import { describe, expect, test, vi } from 'vitest';
import { Component } from '../base/component.ts';
import { Observable } from '../base/observable.ts';
import { lookup } from '../base/registry.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import type { InstructionMessage, MessageButton } from './instruction-message.ts';
import './screen-services.ts';

describe('a question before input is lost', () => {
  // Asks a question and catches the message instead of showing it. The panel is handed to
  // `onCreateCallback` by hand, which ties the answer to the panel's end; the tests then destroy
  // it or press a button.
  const ask = (): { answer: ReturnType<typeof vi.fn>; panel: Component; buttons: MessageButton[] } => {
    const panel = Component.create();
    const shown: InstructionMessage[] = [];
    registerFake('controllerInstructions', {
      hideMessage: () => {},
      showMessages: ({ messages }: { messages: InstructionMessage[] }) => shown.push(...messages),
    });
    const answer = vi.fn();
    lookup('screenServices').ask('title', 'text', answer);
    shown[0]?.onCreateCallback?.(panel);
    return { answer, panel, buttons: shown[0]?.buttonConfig as MessageButton[] };
  };

  test('is answered by its buttons, which close it first', async () => {
    const { answer, panel, buttons } = ask();
    // The panel goes before the button reports, so closing must not count as a no at once. The
    // wait of 20 ms gives a wrong second answer time to show up.
    panel.destroy();
    buttons[0]?.callback?.(panel);
    await new Promise((done) => setTimeout(done, 20));
    expect(answer.mock.calls).toEqual([[true]]);
  });

  test('closed without an answer it means no', async () => {
    const { answer, panel } = ask();
    panel.destroy();
    // The no comes some time after the panel's end, hence the polling.
    await until(() => expect(answer.mock.calls).toEqual([[false]]));
  });
});

test('a screen is asked before the menu or a notice leads away, for as long as it lives', () => {
  const viewport = new Observable<{ cardSwitchProceed: [] }>();
  const notices = new Observable<{ switchOnInAppTap: [] }>();
  registerFake('viewport', viewport);
  registerFake('controllerInAppNotification', notices);
  registerFake('StoreViewHistory', { hasUnsavedValues: () => false });
  // This screen lets a notice through but not the menu, so the two events get different results.
  const release = lookup('screenServices').guardLeaving((by) => by === 'notice');
  expect(viewport.fireEvent('cardSwitchProceed')).toBe(false);
  expect(notices.fireEvent('switchOnInAppTap')).toBe(true);
  release();
  // With the listener released, nothing objects any more.
  expect(viewport.fireEvent('cardSwitchProceed')).toBe(true);
});
