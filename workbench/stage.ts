import { Component } from '../src/base/component.ts';
import { Container } from '../src/base/container.ts';
import { mask, unmask } from '../src/base/dom.ts';
import { BasePanel } from '../src/base/panel.ts';
import { isRegistered, register } from '../src/base/registry.ts';
import { removeFocus } from '../src/core/focus.ts';

/** What a view of the workbench is given. */
export interface Stage {
  /** The whole page, for what fills a screen. */
  el: HTMLElement;
  /** Puts a component under its caption. */
  show<T extends Component>(caption: string, component: T): T;
  /** Writes a line into a log above the view. Whoever asks for it gets the log. */
  readonly log: (...parts: unknown[]) => void;
}

export function createStage(el: HTMLElement): Stage {
  registerServices();
  let parts: BasePanel | undefined;
  return {
    el,
    show(caption, component) {
      parts ??= BasePanel.create({ tag: 'main', cls: 'workbench-parts', scroll: 'vertical' }).render(el);
      const title = Component.create({ tag: 'h2', html: caption });
      parts.add(Container.create({ tag: 'section', cls: 'workbench-part', items: [title, component] }));
      return component;
    },
    get log() {
      const lines = append(el, 'ol', 'workbench-log');
      el.prepend(lines);
      return (...parts: unknown[]) => {
        append(lines, 'li', '').textContent = parts.map(String).join(' ');
        lines.scrollTop = lines.scrollHeight;
      };
    },
  };
}

function append(parent: HTMLElement, tag: string, cls = ''): HTMLElement {
  const el = document.createElement(tag);
  el.className = cls;
  parent.append(el);
  return el;
}

/** Screens need somebody to ask, to wait and to go back. Here a line of the console does. */
function registerServices(): void {
  if (isRegistered('screenServices')) return;
  const tell = (title: string, text: string): void => console.info(title, text);
  register('screenServices', {
    ask: (title, text, answer) => answer(confirm(`${title}\n${text}`)),
    tell,
    showFieldErrors: (errors) => console.info('Mistakes', errors),
    removeFocus,
    showWait: (target, options) => void mask(target, { message: options.text, transparent: options.transparent }),
    hideWait: unmask,
    showProgress: () => () => {},
    goBack: () => false,
    clearMenuSelection() {},
    guardLeaving: () => () => {},
    getLocalConfig: () => ({}),
    setLocalConfig() {},
    logDebug: console.debug,
  });
}
