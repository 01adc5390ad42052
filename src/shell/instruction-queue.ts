import { Animation } from '../base/animator.ts';
import { Component } from '../base/component.ts';
import { isShown, unmask } from '../base/dom.ts';
import { messageBox } from '../base/message-box.ts';
import { Observable } from '../base/observable.ts';
import { register } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { setMessagesDisplayed } from '../core/focus.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage, MessageDefaults, MessageTarget } from '../core/instruction-message.ts';
import { logError, logInfo } from '../core/log.ts';
import { FloatingList, type ListOptions } from '../toolkit/floating-list.ts';
import { FloatingPanel, getInstructionLayer, type PanelTarget } from '../toolkit/floating-panel.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerInstructions: InstructionQueue;
  }
}

interface QueueEvents {
  /** Nothing shows any more, and nothing waits. */
  idle: [];
}

/** Shows hints, alerts and questions one after the other, each beside what it is about. */
export class InstructionQueue extends Observable<QueueEvents> {
  /** Those that wait. */
  messages: InstructionMessage[] = [];
  messageIsShowing = false;
  messageForceShowing = false;
  floatingPanel?: FloatingPanel;
  defaults: MessageDefaults = {};
  private animation = new Animation();
  /** Where the last message was shown: its mask stays until the last of them has gone. */
  private layer?: HTMLElement;
  private waitsForBox = false;

  initComponent(): void {
    logInfo('controllerInstructions: initComponent');
  }

  showMessages({ messages, defaults = {} }: ShowMessagesOptions): void {
    this.messages.push(...[messages].flat());
    if (this.messages.some(({ force }) => force)) this.abort();
    this.defaults = defaults;
    this.animation = new Animation();
    this.showNext();
  }

  /** For a change of the screen: what isn't forced goes. */
  abort(): void {
    this.messages = this.messages.filter(({ force }) => force);
    if (this.messageIsShowing && !this.messageForceShowing) this.hideShownMessage();
  }

  /** For somebody who doesn't want any: what else there is to tell stays. */
  dropHints(): void {
    this.messages = this.messages.filter(({ instructionKey }) => !instructionKey);
  }

  hideMessage({ id }: { id: string | number }): void {
    const isMeant = (messageId?: string | number): boolean => String(messageId) === String(id);
    this.messages = this.messages.filter(({ messageId }) => !isMeant(messageId));
    if (this.messageIsShowing && isMeant(this.floatingPanel?.messageId)) this.hideShownMessage();
  }

  /** One that has been answered is seen until it has faded, but there is nothing left to close. */
  get hasOpenMessage(): boolean {
    return this.messageIsShowing && this.floatingPanel?.hidden === false;
  }

  hideShownMessage(): void {
    this.floatingPanel?.hide(true);
  }

  /** One that can't be shown, or needn't be, makes way for the next without a word. */
  private showNext(): void {
    while (!this.messageIsShowing && !this.waitForBox()) {
      const message = this.messages[0];
      if (!message) {
        this.leaveLayer();
        this.fireEvent('idle');
        return;
      }
      message.beforeShow?.();
      this.messages.shift();
      const target = resolveTarget(message);
      if (target === false || isSeen(message)) continue;
      try {
        this.show(message, target);
      } catch (error) {
        this.messageIsShowing = false;
        setMessagesDisplayed(false);
        logError('A message could not be shown', error);
      }
    }
  }

  /** A box of the service stands before everything else until it is answered. */
  private waitForBox(): boolean {
    if (!messageBox.isShown || this.messages.length === 0) return false;
    if (!this.waitsForBox) {
      const goOn = (): void => {
        this.waitsForBox = false;
        this.showNext();
      };
      messageBox.addListener('hide', goOn, { single: true });
    }
    this.waitsForBox = true;
    return true;
  }

  private leaveLayer(next?: HTMLElement): void {
    if (this.layer && this.layer !== next) unmask(this.layer);
    this.layer = next;
  }

  private show(message: InstructionMessage, target?: PanelTarget): void {
    const { title, buttonConfig = [], list, renderTo = getInstructionLayer() } = message;
    this.leaveLayer(renderTo);
    this.messageForceShowing = message.force === true;
    this.messageIsShowing = true;
    setMessagesDisplayed(true);
    const options = {
      title: title?.text,
      titleUi: title?.ui ?? this.defaults.ui ?? 'confirm',
      text: message.text,
      textbox: message.textbox,
      messageId: message.messageId,
      showByEl: target && {
        ...target,
        highlight: target.highlight ?? this.defaults.highlight,
        offsets: target.offsets ?? this.defaults.offsets,
      },
      items: message.items ?? [],
      buttonConfig: [buttonConfig].flat(),
      hasOKButton: message.hasOKButton !== false,
      autoHide: message.autoHide !== false,
      hideOnMaskTap: message.hideOnMaskTap !== false,
      useMask: message.useMask !== false,
      takesMaskAway: false,
      cls: `${message.cls ?? ''} z-index-12`,
      renderTo,
      externalAnimation: this.animation,
      afterFn: () => this.onHidden(),
    };
    this.floatingPanel = list
      ? FloatingList.create({ ...options, listOptions: list as ListOptions })
      : FloatingPanel.create(options);
    dimStatusBar(true);
    message.onCreateCallback?.(this.floatingPanel);
  }

  private onHidden(): void {
    setMessagesDisplayed(false);
    this.messageIsShowing = false;
    this.messageForceShowing = false;
    dimStatusBar(false);
    this.showNext();
  }
}

interface ShowMessagesOptions {
  messages: InstructionMessage | InstructionMessage[];
  defaults?: MessageDefaults;
}

/** A hint is shown once on a device; asking notes that it was. */
function isSeen({ instructionKey }: InstructionMessage): boolean {
  if (!instructionKey) return false;
  const { key, version, force } = typeof instructionKey === 'string' ? { key: instructionKey } : instructionKey;
  return getDemoConfig(key, version, force);
}

/** Where the panel points; nothing for the middle of the page, false when the target isn't there any more. */
function resolveTarget({ showByEl }: InstructionMessage): PanelTarget | undefined | false {
  if (!showByEl) return undefined;
  try {
    const el = elementOf(showByEl);
    if (!el || !isShown(el)) return false;
    // A component may have something else under these names.
    const { highlight, offsets } = showByEl instanceof Component ? {} : (showByEl as Partial<PanelTarget>);
    return { el, highlight, offsets };
  } catch (error) {
    logError('ControllerInstructions :: messageValid :: Error calling fn: ', error);
    return false;
  }
}

/** Follows what a target names until there is an element. */
function elementOf(target: MessageTarget | null | undefined): HTMLElement | undefined {
  if (!target || target instanceof HTMLElement) return target ?? undefined;
  if (target instanceof Component) return target.el;
  return elementOf('fn' in target ? target.fn() : target.el);
}

/** Behind a mask the phone's status bar is as dark as the rest. */
function dimStatusBar(dimmed: boolean): void {
  if (!device.deviceReady) return;
  const { theme } = App.config;
  const isRecording = document.body.classList.contains('recordPosition');
  if (dimmed)
    device.statusBar.setColor(isRecording ? theme.colorRedStrongBackground : theme.colorDarkGrayStrongBackground);
  else device.statusBar.setColor(isRecording ? theme.colorRedStrong : theme.colorDarkGrayStrong);
}

register('controllerInstructions', new InstructionQueue());
