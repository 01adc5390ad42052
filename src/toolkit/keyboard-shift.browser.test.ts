import { afterEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { Component } from '../base/component.ts';
import { BasePanel } from '../base/panel.ts';
import { TextField } from './text-field.ts';

let screen: BasePanel;

afterEach(async () => {
  screen.destroy();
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
  await vi.waitFor(() => {
    const { top, bottom } = field.el.getBoundingClientRect();
    expect(top).toBeGreaterThanOrEqual(32);
    expect(bottom).toBeLessThanOrEqual(400);
  });
  expect(screen.scroller?.getOffset().y).toBeGreaterThan(0);
});
