import '../../core/screen-services.ts';
import { afterEach, beforeEach, vi } from 'vitest';
import { Component } from '../../base/component.ts';
import { Observable } from '../../base/observable.ts';
import type { PanelLifecycle, ViewConfig } from '../../base/panel-lifecycle.ts';
import { type ControllerName, isRegistered } from '../../base/registry.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { answerRequest, type ServerRequest } from '../../base/testing/requests.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import type { ClientAnswer, Params } from '../../net/request.ts';
import type { TreeEvents } from '../../net/tree-events.ts';

/**
 * The client around the screen that a test shows. It is new for each test; what the test imports itself isn't replaced,
 * and it may register stand-ins of its own.
 */
export const client = {
  /** What the service was asked: the path as `url`, and the parameters. */
  requests: [] as Params[],
  /** When a test sets this, nothing waits for `answer`: each request is answered by its action or else its path. */
  answers: undefined as Record<string, object> | undefined,
  /** What the user was told. */
  messages: [] as { title: string; text: string }[],
  /** Tells screens what has changed in the `TreeStore`: `client.tree.fireEvent('AppStoreItemChanged', [item])`. */
  tree: new Observable<TreeEvents>(),
  /** The screens that were opened. */
  shown: [] as { view: string; viewConfig: ViewConfig }[],
  goBack: vi.fn(() => true),
  startApp: vi.fn(),
  logout: vi.fn(),
};

let unanswered: ServerRequest[] = [];
const screens: PanelLifecycle[] = [];

/** Shows a screen on a page of a phone's size, up to where the user can use it. */
export function showScreen<T extends PanelLifecycle>(
  Screen: typeof PanelLifecycle & (new () => T),
  viewConfig: ViewConfig = {},
): T {
  const screen = Screen.create<PanelLifecycle>({ viewConfig, width: 390, height: 844 }) as T;
  screens.push(screen);
  if (screen.isSheet) return screen.show(false);
  screen.initComponentContent();
  screen.render(document.body);
  screen.viewActivated = true;
  screen.fireEvent('activate', screen);
  return screen;
}

/** Answers the last request that waits: with success, unless `reply` says otherwise. */
export function answer(reply?: Partial<ClientAnswer>): void {
  answerRequest(unanswered.pop(), reply);
}

/** Types into the field that is called so, by its name or its label. */
export function type(name: string, value: string): void {
  const input = find<HTMLInputElement>('input, textarea', (el) => el.name === name || el.ariaLabel === name);
  input.value = value;
  input.dispatchEvent(new Event('input'));
}

/** Presses what is called so. Buttons act a moment later: `await until(() => answer())`. */
export function press(name: string): void {
  find('button, [role="link"], .x-field', (el) => (el.ariaLabel ?? el.textContent)?.trim() === name).click();
}

function find<E extends HTMLElement>(selector: string, isMeant: (el: E) => boolean): E {
  const found = [...(screens.at(-1)?.el.querySelectorAll<E>(selector) ?? [])].find(isMeant);
  if (!found) throw new Error(`The screen has no such ${selector}`);
  return found;
}

function receive(request: ServerRequest): void {
  const { url, params = {} } = request;
  client.requests.push({ url, ...params });
  const { answers } = client;
  if (answers) setTimeout(() => answerRequest(request, answers[String(params.action ?? url)]));
  else unanswered.push(request);
}

/** A message is closed as soon as it has come. */
function showMessages({ messages }: { messages: InstructionMessage | InstructionMessage[] }): void {
  for (const { title, text, onCreateCallback } of [messages].flat()) {
    client.messages.push({ title: plain(title?.text), text: plain(text) });
    const panel = { addListener: (_event: string, onClosed: () => void) => onClosed() };
    onCreateCallback?.(panel as never);
  }
}

const plain = (shown: unknown): string => String(Object(shown).html ?? shown ?? '');

const nothing = (): void => {};
const listen = (): (() => void) => nothing;

const standIns: { [K in ControllerName]?: Parameters<typeof registerFake<K>>[1] } = {
  controllerApp: {
    send: receive,
    showWait: nothing,
    hideWait: nothing,
    setProgress: nothing,
    hideProgress: nothing,
    addAccount: nothing,
    logout: client.logout,
  },
  TreeStore: {
    synchronize: receive,
    rotate: nothing,
    initTree: (_sync, done) => done?.(true),
    getUser: nothing,
    getItem: nothing,
    getActiveItem: nothing,
    getMyItems: () => [],
    getMyItemsAdminCount: () => 0,
    itemList: [],
    addListener: client.tree.addListener.bind(client.tree),
  },
  controllerInstructions: { showMessages, hideMessage: nothing, abort: nothing },
  controllerViews: {
    showView: ({ view, config }) => {
      const { viewConfig = {} } = (typeof config === 'function' ? config() : config) ?? {};
      client.shown.push({ view, viewConfig });
    },
    getActiveParams: nothing,
  },
  StoreViewHistory: {
    goBack: client.goBack,
    hasBack: () => false,
    add: nothing,
    clearHistory: nothing,
    clearScrollCache: nothing,
    applyToViewConfig: () => true,
  },
  controllerOfflineStore: { initStore: nothing },
  menuToolbar: { create: () => Component.create({ dock: 'bottom' }) },
  startApp: { startApp: client.startApp },
  viewport: {
    initMenu: nothing,
    showStatusBar: nothing,
    tabletMode: false,
    isTabletMode: () => false,
    getViewportSize: () => ({ width: 390, height: 844 }),
    getActiveView: () => screens.at(-1),
    showProgress: () => nothing,
    addListener: listen,
    enableMenuTrigger: nothing,
    disableMenuTrigger: nothing,
    setMenuUsable: nothing,
  },
};
const replaced = new Set<string>();

beforeEach(() => {
  loadTexts();
  localStorage.clear();
  unanswered = [];
  Object.assign(client, { requests: [], answers: undefined, messages: [], shown: [] });
  for (const name of Object.keys(standIns) as (keyof typeof standIns)[]) {
    if (isRegistered(name) && !replaced.has(name)) continue;
    replaced.add(name);
    registerFake(name, standIns[name] as object);
  }
});

afterEach(() => {
  for (const screen of screens.splice(0)) if (!screen.isDestroyed) screen.destroy();
  vi.clearAllMocks();
});
