/*
 * Runs the filter in a real browser with a real viewport and view controller, once in phone form
 * and once in tablet form. Making the filter shows it, a click on its reset row reports the reset,
 * and the back action closes it, which reports the filter chosen.
 */
import { afterEach, expect, it, vi } from 'vitest';
import '../core/screen-services.ts';
import '../net/controller-app.ts';
import '../net/tree.ts';
import './instruction-queue.ts';
import './menu-toolbar.ts';
import './view-history.ts';
import { userEvent } from 'vitest/browser';
import { Component } from '../base/component.ts';
import { register } from '../base/registry.ts';
import { until } from '../base/testing/until.ts';
import { page } from '../core/app.ts';
import { AppRes } from '../core/texts.ts';
import { ViewController } from './view-controller.ts';
import { ViewFilter } from './view-filter.ts';
import { Viewport } from './viewport.ts';

let viewport: Viewport;
afterEach(() => viewport.destroy());

it.each(['phone', 'tablet'] as const)(
  'reports a reset and, when it is closed, the new filter on a %s',
  async (form) => {
    page.config.formFactor = form;
    AppRes.load({ lang: { filter: 'Filter', reset: 'Reset', back: 'Back' }, langCode: 1, version: '1' });
    viewport = Viewport.create().render(document.body);
    viewport.tabletMode = form === 'tablet';
    register('viewport', viewport);
    const views = new ViewController();
    // The filter's constructor dispatches to this controller at once, and the controller then
    // looks up the viewport, so both have to be registered before the filter is made.
    register('controllerViews', views);
    const [onFilterReset, read] = [vi.fn(), vi.fn()];
    const categories = Component.create({ id: 'categories', html: 'Boats' });
    const filter = new ViewFilter({
      viewConfig: { items: [categories], hasReset: true },
      listeners: {
        onFilterReset,
        // Reads the component inside the listener, because closing the view destroys its items.
        onFilterChange: (_filter, view) => read(view.getById('categories')?.html),
      },
    });
    // A sheet comes by timer or microtask, not within the constructor, hence the polling.
    const view = await until(() => {
      const shown = document.querySelector('.panelViewGeneric.x-floating');
      expect(shown).not.toBeNull();
      return shown!;
    });
    await userEvent.click(view.querySelector('.textFieldOption')!);
    await until(() => expect(onFilterReset).toHaveBeenCalledExactlyOnceWith(filter, Component.of(view)));
    // A reset leaves the view open, and only hiding it reports a change.
    expect(read).not.toHaveBeenCalled();
    views.onExternalBackAction();
    await until(() => expect(read).toHaveBeenCalledExactlyOnceWith('Boats'));
    expect(categories.isDestroyed).toBe(true);
    await until(() => expect(document.querySelector('.panelViewGeneric, .x-floating-mask')).toBeNull());
  },
);
