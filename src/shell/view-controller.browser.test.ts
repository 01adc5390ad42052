import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../core/screen-services.ts';
import '../net/controller-app.ts';
import '../net/tree.ts';
import './instruction-queue.ts';
import './menu-toolbar.ts';
import { lookup, register } from '../base/registry.ts';
import { until } from '../base/until.ts';
import { registerView, registerViewLoader } from '../base/views.ts';
import { App, page } from '../core/app.ts';
import { Panel } from '../toolkit/panel.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { ViewController } from './view-controller.ts';
import { StoreViewHistory } from './view-history.ts';
import { Viewport } from './viewport.ts';

const log: string[] = [];

class Screen extends Panel {
  unsaved = false;
  override hasUnsavedValues = (): boolean => this.unsaved;

  override initComponentContent(): void {
    log.push(`${this.viewName} content`);
    super.initComponentContent();
  }

  override onViewActivated(): void {
    log.push(`${this.viewName} activated`);
  }

  protected override onDestroy(): void {
    log.push(`${this.viewName} destroyed`);
    super.onDestroy();
  }
}

class Home extends Screen {
  override appBar = this as never;
}

class Broken extends Screen {
  override initComponentContent(): void {
    throw new Error('broken');
  }
}

class TestSheet extends Sheet {}

for (const name of ['panelA', 'panelB']) registerView(name, class extends Screen {});
registerView('panelItems', Home);
registerView('panelBroken', Broken);
registerView('panelSheet', TestSheet);

let viewport: Viewport;
let views: ViewController;
const slide = { type: 'slide', direction: 'left', duration: 20 } as const;
const active = (): string | undefined => viewport.getActiveView()?.viewName;
const wait = (name: string): Promise<void> =>
  until(() => expect([active(), log.at(-1)]).toEqual([name, expect.any(String)]));

beforeEach(async () => {
  page.config.formFactor = 'phone';
  App.config.appStatus = 2;
  viewport = Viewport.create().render(document.body);
  register('viewport', viewport);
  views = new ViewController();
  register('controllerViews', views);
  StoreViewHistory.clearHistory();
  views.showView({ view: 'panelItems' });
  log.length = 0;
});

afterEach(() => {
  viewport.destroy();
  document.body.replaceChildren();
});

describe('a screen', () => {
  it('slides over the home list and is destroyed on the way back', async () => {
    views.showView({ view: 'panelA', anim: slide, history: {} });
    await until(() => expect(log).toEqual(['panelA content', 'panelA activated']));
    expect([active(), viewport.getActiveItem()?.id]).toEqual(['panelA', 'panelItems']);
    viewport.getActiveView()?.onBackAction();
    await until(() => expect(log).toContain('panelA destroyed'));
    expect(active()).toBe('panelItems');
    expect(viewport.appContainer.hidden).toBe(true);
    expect(document.querySelector('.x-mask')).toBeNull();
  });

  it('with unsaved input asks, and "no" keeps everything', async () => {
    views.showView({ view: 'panelA', anim: false, history: {} });
    (viewport.getActiveView() as Screen).unsaved = true;
    viewport.getActiveView()?.onBackAction();
    const press = async (index: number): Promise<void> => {
      const buttons = await until(() => {
        const found = document.querySelectorAll<HTMLElement>('.floatingPanelButtons .kv-button');
        expect(found.length).toBe(2);
        return found;
      });
      buttons[index]?.focus();
      buttons[index]?.click();
    };
    await press(1);
    await until(() => expect(lookup('controllerInstructions').messageIsShowing).toBe(false));
    expect(active()).toBe('panelA');
    viewport.getActiveView()?.onBackAction();
    await press(0);
    await wait('panelItems');
  });

  it('that can’t be built leaves the one before', () => {
    views.showView({ view: 'panelA', anim: false, history: {} });
    expect(() => views.showView({ view: 'panelBroken', anim: false, history: {} })).toThrow('broken');
    expect(active()).toBe('panelA');
    expect(document.querySelector('.x-mask')).toBeNull();
  });

  it('is loaded when it is first shown; a later request wins', async () => {
    const load = vi.fn(async () => registerView('panelLate', class extends Screen {}));
    registerViewLoader(['panelLate'], load);
    views.showView({ view: 'panelLate', anim: false });
    views.showView({ view: 'panelB', anim: false });
    await load.mock.results[0]?.value;
    await Promise.resolve();
    expect(active()).toBe('panelB');
    views.showView({ view: 'panelLate', anim: false });
    expect([active(), load.mock.calls.length]).toEqual(['panelLate', 1]);
  });

  it('shown by a top-level request takes forgotten details away', async () => {
    views.showView({ view: 'panelA', anim: false });
    App.config.appStatus = 1;
    views.showView({ view: 'panelB', anim: false });
    await until(() => expect(viewport.appContainer.hidden).toBe(true));
    expect(active()).toBe('panelB');
  });
});

it('chooses the container by status and name', () => {
  const isDetail = (view: string): boolean => viewport.getViewport(view) === viewport.appContainer;
  expect(['panelInit', 'panelWebWelcome', 'panelItems', 'panelA'].map(isDetail)).toEqual([false, false, false, true]);
  App.config.appStatus = 11;
  expect(isDetail('panelA')).toBe(false);
});

it('the back button closes what lies on top, then goes back', async () => {
  views.showView({ view: 'panelA', anim: false, history: {} });
  views.showView({ view: 'panelSheet' });
  await until(() => expect(views.getActiveParams()?.view).toBe('panelSheet'));
  views.onExternalBackAction();
  await until(() => expect(views.getActiveParams()?.view).toBe('panelA'));
  lookup('controllerInstructions').showMessages({ messages: { text: 'x' } });
  views.onExternalBackAction();
  await until(() => expect(lookup('controllerInstructions').messageIsShowing).toBe(false));
  expect(active()).toBe('panelA');
  views.onExternalBackAction();
  await wait('panelItems');
});
