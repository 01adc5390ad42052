/*
 * Runs the ViewController together with a rendered Viewport and the shared StoreViewHistory in a
 * browser page, using small fake views. Before each test the page is set up as a phone showing
 * panelItems; the tests then open views, press back, swipe or answer questions. What happened is
 * read from three places: the log that the fake screens write, the active view of the viewport,
 * and the elements left in the document. Transitions and content may finish later, so most steps
 * wait with until, while checks made without waiting show what has to hold at once.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import '../core/screen-services.ts';
import '../net/controller-app.ts';
import '../net/tree.ts';
import './instruction-queue.ts';
import './menu-toolbar.ts';
import type { Anim } from '../base/animation.ts';
import { Component } from '../base/component.ts';
import type { PanelLifecycle, ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup, register } from '../base/registry.ts';
import { swipe, touch } from '../base/testing/finger.ts';
import { registerFakeView } from '../base/testing/registry-fake.ts';
import { until } from '../base/testing/until.ts';
import { openViewByName } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App, page } from '../core/app.ts';
import type { BrowserDevice } from '../core/device/browser-device.ts';
import { device } from '../core/device/device.ts';
import { Item } from '../model/item.ts';
import { Panel } from '../toolkit/panel.ts';
import { Picker } from '../toolkit/picker.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { showList } from '../toolkit/testing/list.ts';
import { reportBackSteps } from './back-steps.ts';
import { ViewController } from './view-controller.ts';
import { StoreViewHistory } from './view-history.ts';
import type { ViewRequest } from './view-request.ts';
import { Viewport } from './viewport.ts';

/**
 * Shared by the fake screens, which add a line when content is built, when they are activated and
 * when they are destroyed. The order of these lines is what many tests check. It is emptied in
 * place, because the classes hold on to this one array.
 */
const log: string[] = [];
const van = new Item({ name: 'Van' });
/**
 * A clone with another name, so comparing it with van finds a change, while a plain clone of van
 * counts as unchanged.
 */
const renamed = Object.assign(van.clone(), { name: 'Bus' });

class Screen extends Panel {
  /**
   * Tests set this by hand to play a user who has typed something; hasUnsavedValues reads it
   * afresh at each call.
   */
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
  override hasMenuToolbar = true;
}

class BrokenScreen extends Screen {
  override initComponentContent(): void {
    // With showRendered: false the content is built later, so this is thrown after showView has
    // returned; otherwise the caller of show gets it directly.
    throw new Error('broken');
  }
}

class BrokenSheet extends Sheet {
  override initComponentContent(): void {
    throw new Error('broken');
  }
}

class PopUp extends Screen {
  static override popUp = { type: 'simple' } as const;
}

class Window extends Screen {
  static override popUp = true as const;
  /**
   * Counts only in tablet mode: the test of widths expects 200 there and the full width of the
   * page on a phone.
   */
  override width = 200;
}

for (const name of ['panelA', 'panelB', 'panelProfile']) registerFakeView(name, class extends Screen {});
registerFakeView('panelItems', Home);
registerFakeView('panelBroken', BrokenScreen);
registerFakeView('panelPopUp', PopUp);
registerFakeView('panelWindow', Window);
registerFakeView(
  'panelSheet',
  class extends Sheet {
    override tabletWidth = 300;

    override doBackAction(): void {
      // Proves that the back button went through the sheet's own doBackAction instead of merely
      // removing its element.
      log.push('panelSheet left');
      super.doBackAction();
    }
  },
);
registerFakeView('panelOtherSheet', class extends Sheet {});
registerFakeView('panelBrokenSheet', BrokenSheet);

let viewport: Viewport;
let views: ViewController;
/**
 * Long enough for a test to act during the slide in the same turn, short enough not to slow the
 * waiting.
 */
const slide: Anim = { type: 'slide', direction: 'left', duration: 20 };
const forward: Partial<ViewRequest> = { anim: slide, history: {} };

/**
 * Without options a view comes with no transition. Passing options replaces that default
 * altogether, so a call that needs anim: false together with other options has to name it again.
 */
const show = (view: string, options: Partial<ViewRequest> = { anim: false }): void =>
  views.showView({ view, ...options });
const getShown = (): PanelLifecycle | undefined => viewport.getActiveView();
/**
 * Also waits until no mask is left, so a test that ends with this call fails if a loading mask
 * stays over the page. For sees('panelA') the compared list is ['panelA', 0].
 */
const sees = (...expected: (string | undefined)[]): Promise<void> =>
  until(() => expect([getShown()?.viewName, document.querySelectorAll('.x-mask').length]).toEqual([...expected, 0]));
const activated = (view: string): Promise<void> => until(() => expect(log).toContain(`${view} activated`));

/**
 * Index 0 is the button that agrees to leave, 1 the one that stays. Exactly two buttons must be
 * there, so a question that is still being built, or two questions at once, keep it waiting.
 */
async function answer(index: number): Promise<void> {
  const buttons = await until(() => {
    const found = document.querySelectorAll<HTMLElement>('.floatingPanelButtons .kv-button');
    expect(found).toHaveLength(2);
    return found;
  });
  buttons[index]?.click();
}

beforeEach(() => {
  page.config.formFactor = 'phone';
  // Set anew each time because tests change these shared settings: one raises the status to 11,
  // another turns view.destroy off.
  App.config.appStatus = 2;
  App.config.view.destroy = true;
  viewport = Viewport.create().render(document.body);
  register('viewport', viewport);
  views = new ViewController();
  register('controllerViews', views);
  // The history is shared by all tests, so steps left by the one before would otherwise count in
  // hasBack and countSteps.
  StoreViewHistory.clearHistory();
  show('panelItems');
  // Comes after the home list is shown, so its own lines are not in the log and the first entry
  // belongs to the test.
  log.length = 0;
});

afterEach(() => {
  viewport.destroy();
  // Clears away what was attached to the body outside the viewport; sees counts masks in the whole
  // document and would trip over leftovers.
  document.body.replaceChildren();
});

describe('a screen', () => {
  it.each(['phone', 'tablet'] as const)(
    'comes over the home list and is destroyed on the way back on a %s',
    async (size) => {
      viewport.tabletMode = size === 'tablet';
      const home = viewport.getActiveItem()?.el;
      show('panelA', forward);
      await activated('panelA');
      // The home list stays alive below the details but is inert, so it takes neither focus nor
      // taps while it is covered.
      expect([getShown()?.viewName, home?.inert]).toEqual(['panelA', true]);
      show('panelB', forward);
      // The first two lines are the content and activation of panelA. The old screen is destroyed
      // only after the new one is active, so there is no moment without a screen.
      await until(() => expect(log.slice(2)).toEqual(['panelB content', 'panelB activated', 'panelA destroyed']));
      getShown()?.onBackAction();
      // panelA was destroyed on the way forward, so going back builds it a second time. The home
      // list was kept, which is why its return below shows an activation but no content line.
      await until(() => expect(log.slice(-3)).toEqual(['panelA content', 'panelA activated', 'panelB destroyed']));
      getShown()?.onBackAction();
      await until(() => expect(log.slice(-2)).toEqual(['panelA destroyed', 'panelItems activated']));
      await sees('panelItems');
      expect([viewport.appContainer.hidden, home?.inert, home?.style.transform]).toEqual([true, false, '']);
    },
  );

  it('is made once when it is prepared, and goes again when nobody opens it', async () => {
    const { el } = viewport.appContainer;
    views.prepareView({ view: 'panelA' });
    // Preparing builds the content and gives the container a size, yet the home list remains the
    // active view.
    expect([log, getShown()?.viewName, el.offsetWidth > 0]).toEqual([['panelA content'], 'panelItems', true]);
    show('panelA', forward);
    expect(el.getBoundingClientRect().left).toBe(0);
    await activated('panelA');
    getShown()?.onBackAction();
    // The activation follows directly on the one content line from the preparation, which shows
    // that opening didn't build the screen again.
    await until(() => expect(log.slice(1, 3)).toEqual(['panelA activated', 'panelA destroyed']));

    views.prepareView({ view: 'panelB' });
    // Nobody calls show for panelB, so it has to be destroyed without any further call, and the
    // container has to lose its width again.
    await until(() => expect(log.at(-1)).toBe('panelB destroyed'));
    expect([getShown()?.viewName, el.offsetWidth]).toEqual(['panelItems', 0]);
  });

  it.each(['panelItems', 'panelA'])('that is left for %s counts as left while it still slides away', async (below) => {
    if (below === 'panelA') show(below, forward);
    show('panelB', forward);
    const screen = getShown()!;
    // Back during the slide lets the screen arrive first.
    screen.onBackAction();
    // Checked without waiting. The slide hasn't finished, so the screen still exists, but isLeft
    // already tells others not to count on it.
    expect([log.includes('panelB activated'), screen.isDestroyed, screen.isLeft]).toEqual([true, false, true]);
    await sees(below);
  });

  it('of an item makes it the one that the user works in, also on the way back', async () => {
    // Item 5 opens in panelA and item 6 in panelB, so the name of the screen and the active item
    // code can be checked as a pair.
    const about = (itemCode: number): void =>
      openViewByName(itemCode === 5 ? 'panelA' : 'panelB', { itemObject: { itemCode } }, { anim: slide });
    about(5);
    await activated('panelA');
    about(6);
    await activated('panelB');
    expect(App.config.activeItemCode).toBe(6);
    getShown()?.onBackAction();
    await until(() => expect([getShown()?.viewName, App.config.activeItemCode]).toEqual(['panelA', 5]));
  });

  it('that is left while it still arrives is made anew for the way back', async () => {
    show('panelA', forward);
    // The long slide makes sure that panelB is still arriving when back is pressed. panelA was
    // itself still on its way in when it was left, and must not come back as a destroyed screen.
    show('panelB', { history: {}, anim: { ...slide, duration: 5000 } });
    getShown()?.onBackAction();
    await until(() => expect(log.at(-1)).toBe('panelB destroyed'));
    expect([getShown()?.viewName, getShown()?.isDestroyed]).toEqual(['panelA', false]);
  });

  it('leads back to the one that it was opened from, as that was left; a sheet leaves nothing to go back to', async () => {
    const viewConfig: ViewConfig = { activeElement: { activeId: 5 } };
    openViewByName('panelA', viewConfig, { anim: slide, history: false });
    await activated('panelA');
    expect(StoreViewHistory.hasBack()).toBe(false);
    openViewByName('panelSheet');
    await until(() => expect(views.getActiveParams()?.view).toBe('panelSheet'));
    // The back press is used up by closing the sheet. With history: false for panelA and nothing
    // added by the sheet, there is still no step to go back to.
    expect([views.onExternalBackAction(), StoreViewHistory.hasBack()]).toEqual([undefined, false]);
    // Changed after panelA was opened. The toBe at the end demands the very same object, so what a
    // screen notes in its viewConfig is there again when the user returns.
    viewConfig.seen = true;
    openViewByName('panelB', {}, { anim: slide });
    await activated('panelB');
    getShown()?.onBackAction();
    await sees('panelA');
    expect(getShown()?.viewConfig).toBe(viewConfig);
  });

  it('opened while the details close stays open', async () => {
    show('panelA', forward);
    await activated('panelA');
    getShown()?.onBackAction();
    // Deliberately follows back without waiting: the end of the closing slide must not hide the
    // container that now holds panelB.
    show('panelB', forward);
    await activated('panelB');
    await sees('panelB');
  });

  it('with unsaved input asks, and "no" keeps everything', async () => {
    show('panelA', forward);
    await activated('panelA');
    (getShown() as Screen).unsaved = true;
    getShown()?.onBackAction();
    await answer(1);
    // Waits for the first question to disappear; otherwise the next answer could find its buttons,
    // which are still fading, and click those.
    await until(() => expect(lookup('controllerInstructions').messageIsShowing).toBe(false));
    expect(getShown()?.viewName).toBe('panelA');
    getShown()?.onBackAction();
    await answer(0);
    await sees('panelItems');
  });

  it.each<[string, ViewConfig, boolean]>([
    ['an item with another name', { itemObject: renamed, originalItem: van }, false],
    ['an item as it was', { itemObject: van.clone(), originalItem: van }, true],
    ['a changed promotion', { formValues: { dirty: true } }, false],
  ])('that a form has opened in its place asks for the form, too: %s', async (_case, viewConfig, mayLeave) => {
    // The form is left with its viewConfig before panelB takes its place, so the check has to look
    // at the screen behind as well. Renaming Van to Bus or a dirty form asks; an equal clone lets
    // the user go.
    show('panelA', { config: { viewConfig } });
    show('panelB', { history: true });
    expect(viewport.handleUnsavedChanges(1)).toBe(mayLeave);
    if (!mayLeave) await answer(1);
    getShown()?.onBackAction();
    await sees('panelA');
  });

  it('with unsaved input asks only about the way that was chosen last', async () => {
    show('panelA', forward);
    await activated('panelA');
    (getShown() as Screen).unsaved = true;
    const messages = lookup('controllerInstructions');
    getShown()?.onBackAction();
    await until(() => expect(messages.hasOpenMessage).toBe(true));
    const first = messages.floatingPanel;
    const answers: boolean[] = [];
    viewport.askToLeave((yes) => answers.push(yes));
    // The second request must replace the panel of the first. Without this wait, answer could
    // click the older question.
    await until(() => expect(messages.floatingPanel).not.toBe(first));
    await answer(0);
    await until(() => expect(answers).toEqual([true]));
    // The yes belonged to askToLeave alone, which only reports it. Had the earlier back press been
    // answered too, panelItems would be on display.
    expect(getShown()?.viewName).toBe('panelA');
  });

  it('stays when its saving has failed while its user was asked whether to leave', async () => {
    show('panelA', forward);
    await activated('panelA');
    const form = Object.assign(getShown() as Screen, { unsaved: true, isSaving: true });
    const answers: boolean[] = [];
    viewport.askToLeave((yes) => answers.push(yes));
    await until(() => expect(lookup('controllerInstructions').hasOpenMessage).toBe(true));
    // Saving has ended but unsaved is still true, which is how a failed save looks. The yes was
    // given while saving seemed under way, so it is turned into a false and the input is kept.
    form.isSaving = false;
    await answer(0);
    await until(() => expect(answers).toEqual([false]));
  });

  it('that is asked about while a wheel is open closes the question first, then the wheel', async () => {
    const messages = lookup('controllerInstructions');
    const picker = Picker.create({ slots: [] });
    picker.show();
    alert({ title: 'Leave?' });
    await until(() => expect(messages.hasOpenMessage).toBe(true));
    views.onExternalBackAction();
    // One press closes one layer: the first takes the question and leaves the picker open, the
    // second takes the picker.
    expect([messages.hasOpenMessage, picker.hidden]).toEqual([false, false]);
    views.onExternalBackAction();
    expect(picker.hidden).toBe(true);
  });

  it('goes back at the first press although an answered message is still fading', async () => {
    show('panelA', forward);
    await activated('panelA');
    alert({ title: 'Done!' });
    const messages = lookup('controllerInstructions');
    await until(() => expect(messages.hasOpenMessage).toBe(true));
    messages.hideShownMessage();
    // The message is still fading and counts as showing, but it is no longer open, so it must not
    // use up the back press that follows.
    expect(messages.messageIsShowing).toBe(true);
    views.onExternalBackAction();
    await sees('panelItems');
  });

  it('drawn away by a finger goes, unless it holds unsaved input and the question stays unanswered', async () => {
    viewport.initMenu(true);
    show('panelA', forward);
    await activated('panelA');
    const screen = getShown() as Screen;
    screen.unsaved = true;
    await swipe([10, 300], [30, 300], [100, 300], [200, 300]);
    await until(() => expect(lookup('controllerInstructions').messageIsShowing).toBe(true));
    await until(() => expect(document.querySelector('.ux-floating-overlay')).not.toBeNull());
    // Closes the question without an answer, which counts as staying: the container that was drawn
    // aside has to return to 0 with the same screen in it.
    views.onExternalBackAction();
    await until(() => expect(viewport.appContainer.el.getBoundingClientRect().left).toBe(0));
    expect(getShown()).toBe(screen);
    screen.unsaved = false;
    // With no unsaved input only the distance decides: let go at 90 the screen slides back, let go
    // at 200 it leaves.
    await swipe([10, 300], [30, 300], [60, 300], [90, 300]);
    await until(() => expect(viewport.appContainer.isMoving).toBe(false));
    expect(getShown()).toBe(screen);
    await swipe([10, 300], [30, 300], [100, 300], [200, 300]);
    await sees('panelItems');
  });

  it('that goes back while a finger draws it away leaves the one below in its place', async () => {
    viewport.initMenu(true);
    show('panelA', forward);
    await activated('panelA');
    // No empty list at the end, so the finger stays down while the back press removes the screen.
    await touch([[10, 300]], [[30, 300]], [[60, 300]]);
    views.onExternalBackAction();
    await sees('panelItems');
    // The finger moves on to 160 and is then lifted. The gesture began on a screen that is gone,
    // so it must not shift the home list, which has to rest at 0.
    await touch([[160, 300]], []);
    const { el } = viewport.getActiveItem() as PanelLifecycle;
    await until(() => expect(el.getAnimations()).toEqual([]));
    expect([el.getBoundingClientRect().left, viewport.appContainer.hidden]).toEqual([0, true]);
  });

  it('is the one tapped first when two taps come at once, also on the way back', async () => {
    const list = showList([{ name: 'panelA' }, { name: 'panelB' }]);
    (getShown() as PanelLifecycle).add(list);
    list.addListener('itemtap', (_list, index) => show(['panelA', 'panelB'][index] ?? '', forward));
    // Both clicks happen in one turn, before panelA has arrived. The request for panelB and the
    // sheet right after it are dropped, which leaves one history step and no sheet.
    for (const row of list.el.querySelectorAll<HTMLElement>('.x-list-item')) row.click();
    show('panelSheet');
    await activated('panelA');
    await sees('panelA');
    expect([StoreViewHistory.countSteps(), document.getElementById('panelSheet')]).toEqual([1, null]);
  });

  it('may be refused: then nothing changes and no mask stays', async () => {
    show('panelA', forward);
    await activated('panelA');
    // Returning false from onShow refuses the view: panelB is destroyed again, panelA must not be
    // marked as gone, and the mask for the wait text has to be removed.
    show('panelB', { wait: 'Wait', onShow: () => false as never });
    await sees('panelA');
    expect(getShown()?.isGone).toBe(false);
    expect(log.at(-1)).toBe('panelB destroyed');
    // Showing the view that is already there is a case of its own, since no screen changes; its
    // mask must vanish all the same.
    show('panelA', { wait: 'Wait' });
    await sees('panelA');
  });

  it('that stays alive can be shown again, also with its content put off', async () => {
    App.config.view.destroy = false;
    show('panelA', { showRendered: false });
    await activated('panelA');
    const screen = getShown();
    show('panelB');
    show('panelA', { showRendered: false });
    await sees('panelA');
    // With destroy off, panelA outlives the visit to panelB. The same instance returns and its
    // content line appears once, so the delayed building isn't repeated.
    expect([getShown(), screen?.isGone]).toEqual([screen, false]);
    expect(log.filter((line) => line === 'panelA content')).toHaveLength(1);
  });

  it('gets the content that was put off also behind a pop-up', async () => {
    show('panelPopUp');
    show('panelA', { showRendered: false });
    await activated('panelA');
    // The pop-up remains the active view for the back button although panelA was activated behind
    // it; closing it uncovers a finished screen.
    expect(views.getActiveParams()?.view).toBe('panelPopUp');
    views.onExternalBackAction();
    await sees('panelA');
  });
});

describe('a top-level screen', () => {
  it.each(['panelItems', 'panelProfile'])('%s shown without a transition takes the details away', async (view) => {
    show('panelA', forward);
    await activated('panelA');
    show(view);
    await activated(view);
    await sees(view);
    // Taking the details away and showing the view could both activate it, so the count is
    // checked, not just the presence of the line.
    expect(log.filter((line) => line === `${view} activated`)).toHaveLength(1);
  });

  it('chosen in the menu is shown below the details, which slide away', async () => {
    viewport.initMenu(true);
    show('panelA', forward);
    await activated('panelA');
    // The entry at index 0 of the menu leads to panelProfile. Being a top-level screen, it leaves
    // no way back to the details.
    viewport.onItemtap(0);
    await sees('panelProfile');
    expect([viewport.activeCode, StoreViewHistory.hasBack()]).toEqual([0, false]);
  });
});

describe('a failure', () => {
  it.each<Anim | false>([false, slide])('of a screen that can’t be built leaves the one before (%o)', async (anim) => {
    show('panelA', forward);
    await activated('panelA');
    // Done twice because a failed attempt must not block the next one, for instance with a
    // leftover element or a transition that never ends.
    for (const _again of [1, 2]) {
      expect(() => show('panelBroken', { anim, history: {}, wait: 'Wait' })).toThrow('broken');
      await sees('panelA');
    }
    expect(document.getElementById('panelBroken')).toBeNull();
    getShown()?.onBackAction();
    await sees('panelItems');
  });

  it.each([
    ['a sheet', 'panelBrokenSheet', {}],
    ['a screen on its way in', 'panelBroken', { anim: slide, history: {}, showRendered: false }],
    ['a screen without a transition', 'panelBroken', { anim: false, history: {}, showRendered: false } as const],
  ])('of content that comes later leaves nothing over the home list: %s', async (_, view, options) => {
    const report = vi.spyOn(console, 'error').mockImplementation(() => {});
    const onError = (event: ErrorEvent): void => event.preventDefault();
    // The content is built after show has returned, so no caller can catch the error and it
    // reaches the window. The listener and the silenced console.error take it quietly, and both
    // are removed afterwards.
    window.addEventListener('error', onError);
    show(view, options);
    // Waiting for the view to appear first matters: before it is attached, the following wait for
    // its absence would succeed at once.
    await until(() => expect(document.getElementById(view)).not.toBeNull());
    await until(() => expect(document.getElementById(view)).toBeNull());
    window.removeEventListener('error', onError);
    report.mockRestore();
    await sees('panelItems');
    expect([viewport.appContainer.hidden, viewport.getActiveItem()?.el.inert]).toEqual([true, false]);
  });

  it('of one screen doesn’t keep the others from being asked', async () => {
    show('panelA');
    // The second guard throws, as 'no' isn't valid JSON. The first one's false must still count,
    // so the user is asked.
    const guards = [() => false, () => JSON.parse('no'), () => true];
    for (const guard of guards) viewport.addListener('cardSwitchProceed', guard);
    expect(viewport.handleUnsavedChanges(1)).toBe(false);
    await answer(1);
  });
});

it('chooses the container by status and name', () => {
  const isDetail = (view: string): boolean => viewport.getViewport(view) === viewport.appContainer;
  expect(['panelInit', 'panelWebWelcome', 'panelItems', 'panelA'].map(isDetail)).toEqual([false, false, false, true]);
  // The same name is placed by status: at 2 panelA goes to the details container, at 11 it
  // doesn't.
  App.config.appStatus = 11;
  expect(isDetail('panelA')).toBe(false);
});

it('a sheet and a window over the page take as much of it as the browser’s window allows', async () => {
  const grow = (tabletMode: boolean): void => {
    viewport.tabletMode = tabletMode;
    // Setting tabletMode alone doesn't measure again; the sheet and the window adapt when this
    // event is fired.
    viewport.fireEvent('orientationchange');
  };
  show('panelSheet');
  await until(() => expect(views.getActiveParams()?.view).toBe('panelSheet'));
  show('panelWindow');
  const { clientWidth } = document.body;
  const widths = (): unknown => ['panelSheet', 'panelWindow'].map((id) => document.getElementById(id)?.offsetWidth);
  await until(() => expect(widths()).toEqual([clientWidth, clientWidth]));
  const spread = (): string => getComputedStyle(document.querySelector('#panelSheet [data-layout]')!).justifyContent;
  const first = spread();
  grow(true);
  // In tablet mode the classes' own sizes hold: tabletWidth 300 for the sheet and width 200 for
  // the window. Back on a phone both fill the page again, and the layout has to return to its
  // first value.
  expect(widths()).toEqual([300, 200]);
  expect(document.querySelector('.x-floating-mask')).not.toBeNull();
  grow(false);
  expect(widths()).toEqual([clientWidth, clientWidth]);
  expect(spread()).toBe(first);
  views.onExternalBackAction();
  views.onExternalBackAction();
  // A view that is gone has no element, so its width reads undefined.
  await until(() => expect(widths()).toEqual([undefined, undefined]));
});

it.each(['panelPopUp', 'panelWindow'])(
  '%s comes with its content when it is opened again while it closes',
  async (view) => {
    show(view);
    await until(() => expect(document.getElementById(view)).not.toBeNull());
    // Keeps hold of the first instance, because afterwards two elements may share the id and a
    // lookup by id couldn't tell them apart.
    const first = Component.of(document.getElementById(view));
    first?.hide();
    show(view);
    await until(() => expect(first?.isDestroyed).toBe(true));
    // The first is destroyed by now, so the one floating element left is the second, which the
    // late end of the first closing must not take along.
    await until(() => expect(document.querySelectorAll('.x-floating')).toHaveLength(1));
    expect(document.getElementById(view)).not.toBeNull();
    views.onExternalBackAction();
    await until(() => expect(document.querySelectorAll('.x-floating')).toHaveLength(0));
  },
);

it('the back button closes what lies on top, then goes back', async () => {
  show('panelA', forward);
  const list = showList([], { hasSearchField: true });
  getShown()?.add(list);
  list.showFullScreen(false);
  show('panelSheet');
  await until(() => expect(views.getActiveParams()?.view).toBe('panelSheet'));
  show('panelOtherSheet');
  await until(() => expect(views.getActiveParams()?.view).toBe('panelOtherSheet'));
  lookup('controllerInstructions').showMessages({ messages: { text: 'x' } });
  views.showOptionSheet({ config: { elements: [{ text: 'Row' }] } });
  // From top to bottom, in the order in which back has to remove them. The option sheet was opened
  // last and goes first; panelA was opened first and goes last.
  const layers = [
    () => document.querySelector('.appSheet'),
    () => document.querySelector('#instructionsMask > .ux-floating-overlay'),
    () => document.getElementById('panelOtherSheet'),
    () => document.getElementById('panelSheet'),
    () => document.querySelector('.fullscreen-scroller'),
    () => document.getElementById('panelA'),
  ];
  for (const [index] of layers.entries()) {
    await until(() =>
      expect(layers.map((find) => find() !== null)).toEqual(layers.map((_find, other) => other >= index)),
    );
    views.onExternalBackAction();
  }
  expect(log).toContain('panelSheet left');
  await sees('panelItems');
});

it('whoever is led elsewhere is asked about unsaved input, and leaves the windows over it', async () => {
  show('panelA', forward);
  await activated('panelA');
  show('panelWindow');
  const typed = await until(() => {
    const screen = Component.of(document.getElementById('panelWindow'));
    expect(screen).toBeInstanceOf(Window);
    return screen as Window;
  });
  typed.unsaved = true;
  const follow = (): void => viewport.leaveFor(() => show('panelB'));
  // The unsaved input is in the window, not in the screen below it, and still has to bring up the
  // question. Answering no keeps both; answering yes shows panelB and destroys the window.
  follow();
  await answer(1);
  await until(() => expect(document.querySelectorAll('.floatingPanelButtons')).toHaveLength(0));
  expect([getShown()?.viewName, typed.isDestroyed]).toEqual(['panelA', false]);
  follow();
  await answer(0);
  await sees('panelB');
  await until(() => expect(typed.isDestroyed).toBe(true));
});

it('what lies over the screens of an item goes with them when the item is gone', async () => {
  show('panelA', forward);
  await activated('panelA');
  for (const view of ['panelWindow', 'panelPopUp', 'panelSheet']) show(view);
  views.showOptionSheet({ config: { elements: [{ text: 'Row' }] } });
  // Three views and the option sheet make four. All must be on display before the item goes, or
  // the final count of zero would prove little.
  await until(() => expect(document.querySelectorAll('.x-floating:not(.x-hidden-display)')).toHaveLength(4));
  lookup('controllerApp').itemRemoved({ item: { name: 'Van', admin: 0 }, silent: true });
  await sees('panelItems');
  await until(() => expect(document.querySelectorAll('.x-floating')).toHaveLength(0));
});

it('the browser keeps a step for a search below the details, and for a press that nobody has followed', async () => {
  const tell = vi.spyOn(device as BrowserDevice, 'setBackSteps');
  reportBackSteps();
  await sees('panelItems');
  const list = showList([], { hasSearchField: true });
  getShown()?.add(list);
  list.showFullScreen(false);
  show('panelA', forward);
  await activated('panelA');
  // Two steps: the full-screen search in the home list, which stays open underneath, and panelA
  // above it.
  await until(() => expect(tell).toHaveBeenLastCalledWith(2, false));
  // Without this the earlier call with the same arguments would satisfy the next check, and a
  // missing report would go unnoticed.
  tell.mockClear();
  // Only the device event is fired and no view goes back, so the same two steps have to be
  // reported again.
  (device as BrowserDevice).fireEvent('backbutton');
  await until(() => expect(tell).toHaveBeenLastCalledWith(2, false));
  getShown()?.onBackAction();
  await sees('panelItems');
  await until(() => expect(tell).toHaveBeenLastCalledWith(1, false));
  // Closes the search, the last thing that back could undo, so the count falls from 1 to 0.
  views.onExternalBackAction();
  await until(() => expect(tell).toHaveBeenLastCalledWith(0, true));
});
