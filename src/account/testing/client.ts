/*
 * Runs a screen in the document with fakes around it: they record calls in `client` and take
 * replies to requests from `client.answers`. `startClient` comes first, since it empties the
 * records and registers the fakes; only then can a test fill `answers` and `open` a screen. `type`
 * and `press` act on the screen opened last, which `endClient` destroys.
 */
import '../../core/screen-services.ts';
import { vi } from 'vitest';
import type { PanelLifecycle, ViewConfig } from '../../base/panel-lifecycle.ts';
import { registerFake } from '../../base/testing/registry-fake.ts';
import { getView, type ScreenClass } from '../../base/views.ts';
import type { InstructionMessage } from '../../core/instruction-message.ts';
import { loadTexts } from '../../core/testing/texts.ts';
import type { Params, ServerRequest } from '../../net/request.ts';

/** For tests: the client around a screen, and a service that answers what the test has put into `answers`. */
export const client = {
  /** What the service was asked, without what every request has. */
  requests: [] as Params[],
  /** By action, or by path where there is none; all others succeed. */
  answers: {} as Record<string, object>,
  /** What was told the user, by title. */
  messages: [] as string[],
  /** The screens that were shown, with their configuration. */
  shown: [] as { view: string; viewConfig: ViewConfig }[],
  goBack: vi.fn(() => true),
  startApp: vi.fn(),
  logout: vi.fn(),
};

let screen: PanelLifecycle | undefined;

function receive({ url, params = {}, callbackFunction }: ServerRequest): void {
  // Left out of the record only: the callback still gets the whole `params`.
  const { appVersion: _version, ...sent } = params;
  // The path is recorded only when it isn't `account`, so { action: 'a' } sent there is recorded
  // as just that.
  client.requests.push(url === 'account' ? { ...sent } : { url, ...sent });
  // Looked up on sending, so an answer must be set before the request goes out.
  const answer = client.answers[String(params.action ?? url)] ?? {};
  // The reply comes after the caller has returned, so a test has to wait for it. An answer with
  // its own `success` overrides the true before it.
  setTimeout(() => callbackFunction?.({ success: true, ...answer }, undefined, params));
}

/** A message is closed as soon as it has come. */
function showMessages({ messages }: { messages: InstructionMessage | InstructionMessage[] }): void {
  for (const { title, onCreateCallback } of [messages].flat()) {
    client.messages.push(String(title?.text ?? ''));
    // Calls back on registration, whatever the event, so what follows the closing runs before
    // `showMessages` returns.
    const panel = { addListener: (_event: string, onClosed: () => void) => onClosed() };
    onCreateCallback?.(panel as never);
  }
}

export function startClient(): void {
  loadTexts();
  localStorage.clear();
  // The arrays are replaced, not emptied: read them through `client` each time, as a reference
  // from before goes stale.
  Object.assign(client, { requests: [], answers: {}, messages: [], shown: [] });
  // Forgets the calls but keeps the implementations, so `goBack` still answers true.
  vi.clearAllMocks();
  const nothing = (): void => {};
  registerFake('controllerApp', {
    send: receive as never,
    showWait: nothing,
    hideWait: nothing,
    setProgress: nothing,
    hideProgress: nothing,
    addAccount: nothing,
    logout: client.logout,
  });
  registerFake('TreeStore', {
    synchronize: receive,
    initTree: (_sync, done) => done?.(true),
    getUser: () => undefined,
    getMyItems: () => [],
    itemList: [],
    addListener: () => nothing,
  });
  registerFake('controllerInstructions', { showMessages: showMessages as never });
  registerFake('controllerViews', {
    showView: (({ view, config }: { view: string; config: { viewConfig: ViewConfig } }) =>
      client.shown.push({ view, viewConfig: config.viewConfig })) as never,
  });
  registerFake('StoreViewHistory', { goBack: client.goBack, clearHistory: nothing });
  registerFake('controllerOfflineStore', { initStore: nothing });
  registerFake('startApp', { startApp: client.startApp });
  registerFake('viewport', {
    initMenu: nothing,
    showStatusBar: nothing,
    showProgress: () => nothing,
    addListener: () => nothing,
    enableMenuTrigger: nothing,
    disableMenuTrigger: nothing,
  } as never);
}

export function open<T extends PanelLifecycle>(viewName: string, viewConfig: ViewConfig = {}): T {
  const view = getView(viewName) as ScreenClass;
  screen = view.create({ viewName, viewConfig });
  screen.initComponentContent();
  screen.render(document.body);
  return screen as T;
}

export function endClient(): void {
  screen?.destroy();
  screen = undefined;
}

export function type(name: string, value: string): void {
  // A name that isn't there makes the next line throw, which fails the test at once.
  const input = screen?.el.querySelector<HTMLInputElement>(`input[name="${name}"]`) as HTMLInputElement;
  input.value = value;
  // Setting `value` by script fires no event. This one doesn't bubble, so it reaches listeners on
  // the input itself.
  input.dispatchEvent(new Event('input'));
}

/** Presses what is called so. */
export function press(name: string): void {
  const buttons = [...(screen?.el.querySelectorAll<HTMLElement>('button, [role="link"], .x-field') ?? [])];
  // An aria-label goes before the text, and the whole trimmed name must match. The first match is
  // clicked; without one nothing happens.
  buttons.find((el) => (el.ariaLabel ?? el.textContent)?.trim() === name)?.click();
}
