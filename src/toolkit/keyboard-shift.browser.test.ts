/*
 * Drives real fields in a browser page and checks where they stand and what a tap does while one
 * has the focus. A smaller viewport plays the part of the keyboard in the first test; in the
 * second the focus alone does. Both put their panel into the shared `screen`, which is destroyed
 * after each test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Component } from '../base/component.ts';
import { BasePanel } from '../base/panel.ts';
import { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { middle, swipe } from '../base/testing/finger.ts';
import { registerFake } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { removeFocus } from '../core/focus.ts';
import { CheckboxField } from './checkbox.ts';
import { TextFieldOption } from './option-row.ts';
import { TextField } from './text-field.ts';

let screen: BasePanel;

afterEach(async () => {
  screen.destroy();
  // The first test leaves a page 400 px high; the next one starts from 844 again.
  await page.viewport(390, 844);
});

it('a focused field stays in view when the keyboard takes half of the page', async () => {
  const heading = Component.create({ cls: 'x-list-header', height: 32 });
  const fields = Array.from({ length: 15 }, () => TextField.create());
  screen = BasePanel.create({ scroll: 'vertical', height: '100vh', items: [heading, ...fields] });
  screen.render(document.body);
  const field = fields[13] as TextField;
  field.focus();
  await page.viewport(390, 400);
  await until(() => {
    const { top, bottom } = field.el.getBoundingClientRect();
    // The heading covers the first 32 px: a field with its top at 20 would be inside the page and
    // still hidden.
    expect(top).toBeGreaterThanOrEqual(32);
    expect(bottom).toBeLessThanOrEqual(400);
  });
  expect(screen.scroller?.getOffset().y).toBeGreaterThan(0);
});

it('with the keyboard open, rows act at the first tap; a tap beside them closes it', async () => {
  registerFake('screenServices', { removeFocus });
  const handler = vi.fn();
  const field = TextField.create();
  const box = CheckboxField.create({ label: 'Savings' });
  const row = TextFieldOption.create({ label: 'Repeat', autoRemoveClick: true, handler });
  const words = Component.create({ html: 'Duration: 1 hour' });
  screen = PanelLifecycle.create({ scroll: 'vertical', height: 400, items: [field, box, row, words] });
  screen.render(document.body);
  const tapFromField = async (selector: string): Promise<void> => {
    // The tap before took the focus away, so each round has to give it back first.
    field.focus();
    await swipe(middle(screen.el.querySelector(selector) as Element));
    await until(() => expect(field.isFocused).toBe(false));
  };
  await tapFromField('.x-form-label');
  await until(() => expect(box.isChecked()).toBe(true));
  await tapFromField('.textFieldOptionText');
  await until(() => expect(handler).toHaveBeenCalledOnce());
  expect(row.el.classList).not.toContain('fieldClicked');
  // The last item is the plain text, which has no handler here, so the helper's own check of the
  // focus is all that counts.
  await tapFromField('.x-scroller > :last-child');
});
