import type { Code } from './code.ts';
import type { Component, ComponentEvents } from './component.ts';
import { isKeyboardInUse } from './keyboard-taps.ts';
import { BasePanel } from './panel.ts';
import { lookup } from './registry.ts';
import { scrollByKey } from './scroll-input.ts';
import type { Scroller } from './scroller.ts';
import { controlOf, isControl } from './taps.ts';

/** Where a row stands: its place in the list, and how far it begins below the upper edge of what can be seen. */
export interface RowPlace {
  index: number;
  top: number;
}

/** The element that a screen was left by, to be shown again on the way back. */
export interface ActiveElement {
  scrollPosition?: number;
  /** Of a list, whose rows may stand elsewhere when they are drawn again. */
  firstRow?: RowPlace;
  /** Id of a component, a list row, or the value looked for in the field `byId`. */
  activeId?: Code | null;
  /** The screen that may restore it; empty means any. */
  owner?: string;
  /** A field of the list's records. */
  byId?: string;
}

/** What one showing of a screen is about. The same object lives on in the history: write into it, never copy it. */
export interface ViewConfig {
  activeElement?: ActiveElement;
  backButtonHandler?: (refresh?: boolean) => void;
  formValues?: FormRecord;
  viewElCls?: string;
  // biome-ignore lint/suspicious/noExplicitAny: every screen has keys of its own and narrows them itself
  [key: string]: any;
}

/** A record behind a form, as far as the check before saving needs it. */
export interface FormRecord {
  dirty: boolean;
  validations?: unknown[];
  validate?(): { field: string }[];
}

export interface WaitingOptions {
  transparent?: boolean;
  text?: string;
}

/** What the life cycle needs from above. Registered by the floors that have it. */
export interface ScreenServices {
  /** A question with yes and no, its title and text given as text keys. */
  ask(titleKey: string, textKey: string, answer: (yes: boolean) => void): void;
  tell(titleKey: string, textKey: string): void;
  /** Hints that point at the fields with a mistake. */
  showFieldErrors(errors: { titleKey: string; textKey: string; target?: Component }[]): void;
  /** Takes the focus from an input; answers the milliseconds to wait before going on. */
  removeFocus(event?: Event): number;
  showWait(target: HTMLElement, options: WaitingOptions): void;
  hideWait(target: HTMLElement): void;
  /** Starts a progress ring; answers what ends it. */
  showProgress(target: HTMLElement): () => void;
  /** Answers false when there is nothing to go back to. */
  goBack(refresh?: boolean): boolean;
  /** Tells the menu that no screen of its own is shown. */
  clearMenuSelection(): void;
  /** Asks `mayLeave` before a screen is left from outside; answers what ends this. */
  guardLeaving(mayLeave: (by: 'menu' | 'notice') => boolean): () => void;
  getLocalConfig(id: string): Record<string, unknown>;
  setLocalConfig(id: string, config: Record<string, unknown>): void;
  logDebug(message: string, ...details: unknown[]): void;
}

declare module './registry.ts' {
  interface Controllers {
    screenServices: ScreenServices;
  }
}

export interface PanelEvents extends ComponentEvents {
  onViewReady: [];
  /** A waiting state ends. */
  onViewReadyInternal: [];
}

/** How a list restores the row that its screen was left by. */
interface HighlightingList {
  scroller?: Scroller;
  highLightListEl(element: ActiveElement): void;
  getFirstRow?(): RowPlace | undefined;
}

/** What has a look for being pressed. */
export interface Clickable {
  setClicked(): void;
  removeClicked(atOnce: boolean): void;
}

/** Elements whose own tap means the focus, or what stands in the field. */
const FIELD_PARTS = '.x-field-clear, .x-field-clear-container, .x-field-mask, input, textarea';

/**
 * Every panel, sheet and carousel can be a screen: it builds its content once, tells when it is ready and when it
 * is activated, guards unsaved values, and goes back.
 */
export class PanelLifecycle extends BasePanel {
  declare readonly Events: PanelEvents;
  /**
   * How the view controller presents the screen when it isn't a page: as a window where there is room, always over the
   * whole page, or in a frame. A class has it, not an object.
   */
  static popUp?: true | 'fullscreen' | { type: 'simple'; width?: string; height?: string; hideOnMaskTap?: boolean };
  static showRendered?: boolean;

  viewConfig: ViewConfig = {};
  viewName = '';
  /** The ready step ends the waiting state. */
  autoRemoveWaiting = true;
  /** True from the start, so that the first end of waiting takes away the mask that the shell has put up. */
  isWaiting = true;
  onViewReadyEvent: 'afterrender' | 'show' | 'activated' = 'afterrender';
  listHighLightEvent: 'afterlayout' | 'show' | 'activate' | '' = '';
  backgroundNoForm = false;
  localConfigID = '';
  keepAlive = false;
  viewType: '' | 'Popup' = '';
  viewReady = false;
  viewActivated = false;
  /** Another screen has taken its place. */
  isGone = false;
  /** What the user has entered is on its way: leaving doesn't take it back. */
  isSaving = false;
  shownRendered = true;
  isSheet = false;
  list?: HighlightingList;

  private endProgress?: () => void;

  /** Unsaved input: a screen that can hold some answers here. */
  hasUnsavedValues?(): boolean;
  onBeforeCardSwitchProceed?(): boolean;
  onBeforeSwitchOnInAppTap?(): boolean;
  setStoreData?(data: unknown): void;
  hightlightListNode?(element: ActiveElement): void;
  /** The detail screen over this one has closed. */
  onForeGround?(): void;
  /** The screen is ready and its transition has ended. */
  onViewActivated(): void {}
  onMinutesTicker(): void {}

  /** The user is somewhere else. */
  get isLeft(): boolean {
    return this.isGone || this.isDestroyed;
  }

  /** Of the item that the screen tells of: while it is shown, the user works in that one. */
  getItemCode(): Code | null | undefined {
    return this.viewConfig.itemObject?.itemCode;
  }

  getBody(): HTMLElement {
    return this.body;
  }

  /** Builds the screen's content, once. A screen adds its own and calls this last. */
  initComponentContent(): void {
    this.own(lookup('screenServices').guardLeaving((by) => this.mayLeave(by)));
    const restoreEvent =
      this.autoRemoveWaiting && this.shownRendered ? this.listHighLightEvent || 'afterlayout' : 'onViewReadyInternal';
    this.addListener(restoreEvent, () => this.restoreActiveElement());
    this.addListener(this.onViewReadyEvent as 'show', () => this.onViewReady());
    if (this.rendered) this.onViewReady();
  }

  private mayLeave(by: 'menu' | 'notice'): boolean {
    if (this.hasUnsavedValues) return !this.hasUnsavedValues();
    const hook = by === 'menu' ? this.onBeforeCardSwitchProceed : this.onBeforeSwitchOnInAppTap;
    return hook?.call(this) ?? true;
  }

  onViewReady(): void {
    if (!this.viewReady) {
      this.listen(this.body, 'tap', (event) => {
        const target = event.target as Element;
        if (target.closest(FIELD_PARTS)) return;
        // Beside its controls, a tap on the screen only closes the keyboard.
        lookup('screenServices').removeFocus(isControl(controlOf(target)) ? undefined : event);
      });
      // The keys scroll the screen wherever on it the focus is.
      this.listen(this.el, 'keydown', (event) => {
        const scroller = this.scroller ?? this.list?.scroller;
        if (scroller) scrollByKey(scroller, event);
      });
    }
    this.viewReady = true;
    this.fireEvent('onViewReady');
    if (this.autoRemoveWaiting) this.setWaiting(false);
    this.awaitActivation();
    if (!this.list && !this.backgroundNoForm) this.addCls('ux-background-form');
  }

  private awaitActivation(): void {
    if (this.viewActivated) {
      this.onViewActivated();
      return;
    }
    this.removeListener('activate', this.activated);
    this.addListener('activate', this.activated);
  }

  private activated = (): void => this.onViewActivated();

  /** Covers the page, or a part of it, until the screen can be used. */
  setWaiting(on: boolean | WaitingOptions, progress = false, target: HTMLElement = this.body): void {
    const services = lookup('screenServices');
    if (on) {
      if (progress) this.endProgress = services.showProgress(target);
      else services.showWait(target, on === true ? { transparent: true } : on);
      this.isWaiting = true;
      return;
    }
    if (!this.isWaiting) return;
    this.isWaiting = false;
    this.fireEvent('onViewReadyInternal');
    services.hideWait(target);
    this.endProgress?.();
    this.endProgress = undefined;
  }

  /** Asks before unsaved input is dropped. Closing the question without an answer counts as "no". */
  handelUnsavedValues(proceed?: () => void, cancel?: () => void): void {
    if (!this.hasUnsavedValues?.()) {
      proceed?.();
      return;
    }
    this.askToLeave((yes) => (yes ? proceed?.() : cancel?.()));
  }

  askToLeave(answer: (yes: boolean) => void): void {
    const { isSaving } = this;
    const question = isSaving ? 'item.edit.savingText' : 'item.edit.unsavedDataText';
    lookup('screenServices').ask('item.edit.unsavedDataTitle', question, (yes) => {
      // That was promised for a form that is left. On one that is still there, the user reads it now.
      const hasFailed = isSaving && !this.isSaving && !this.isGone;
      answer(yes && !hasFailed);
    });
  }

  onBackAction(_source?: unknown, force = false, refresh = false, skipHandler = false): void {
    if (force) this.doBackAction(refresh, skipHandler);
    else if (this.rendered && !this.isGone) this.handelUnsavedValues(() => this.doBackAction());
  }

  doBackAction(refresh = false, skipHandler = false): void {
    const { backButtonHandler } = this.viewConfig;
    const services = lookup('screenServices');
    if (!skipHandler && backButtonHandler) backButtonHandler(refresh);
    else if (this.viewType === 'Popup') this.hide();
    else if (!services.goBack(refresh)) services.clearMenuSelection();
  }

  /** The check before saving: mistakes are pointed at, and an unchanged form is told so. */
  onSaveAction(): boolean {
    const { formValues } = this.viewConfig;
    if (!formValues) return true;
    if (!this.validateForm()) return false;
    if (formValues.dirty) return true;
    lookup('screenServices').tell('item.costs.form.costs.noChanges.title', 'item.costs.form.costs.noChanges.text');
    return false;
  }

  validateForm(fields?: string[]): boolean {
    const failures = this.viewConfig.formValues?.validate?.() ?? [];
    const errors = failures
      .filter(({ field }) => !fields || fields.includes(field))
      .map(({ field }) => ({
        titleKey: `promo.add.error.input_${field}.title`,
        textKey: `promo.add.error.input_${field}.text`,
        target: (this as unknown as Record<string, Component | undefined>)[`input_${field}`],
      }));
    if (errors.length > 0) lookup('screenServices').showFieldErrors(errors);
    return errors.length === 0;
  }

  /** How to come back to this screen as it is now. */
  getHistory(): { view: string; config: { id?: false; viewConfig: ViewConfig } } {
    return { view: this.viewName, config: { viewConfig: this.viewConfig } };
  }

  /** Remembers what the user leaves the screen by. */
  setActiveElement(activeId: Code | null, owner = '', scroller = this.scroller): void {
    const scrollPosition = scroller?.getOffset().y ?? 0;
    this.viewConfig.activeElement = { activeId, owner, scrollPosition, firstRow: this.list?.getFirstRow?.() };
  }

  /** Shows what the screen was left by. */
  restoreActiveElement(): void {
    const element = this.viewConfig.activeElement;
    if (!element || this.isLeft) return;
    try {
      if (this.hightlightListNode) this.hightlightListNode(element);
      else if (this.list) this.list.highLightListEl(element);
      else if (!this.highLightElement(element)) return;
      this.viewConfig.activeElement = undefined;
    } catch (error) {
      // It stays remembered and is tried again at the next layout.
      lookup('screenServices').logDebug('The element that the screen was left by is not restored', error);
    }
  }

  highLightElement({ owner, activeId, scrollPosition = 0 }: ActiveElement): boolean {
    if (owner && owner !== this.id && owner !== this.viewName) return false;
    const component = this.getById(String(activeId));
    if (!component) return false;
    const clickable = component as Component & Partial<Clickable>;
    clickable.setClicked?.();
    this.scroller?.updateBoundary();
    this.scroller?.scrollTo({ y: scrollPosition });
    if (isKeyboardInUse()) component.el.focus({ preventScroll: true });
    component.later(100, () => clickable.removeClicked?.(true));
    return true;
  }

  /** Values of this screen that stay on the device, all of them or those of a group. */
  getLocalConfig(group?: string): Record<string, unknown> | undefined {
    if (!this.hasLocalConfig()) return undefined;
    const config = lookup('screenServices').getLocalConfig(this.localConfigID);
    return group ? ((config[group] as Record<string, unknown> | undefined) ?? {}) : config;
  }

  setLocalConfig(key: string, value: unknown, group?: string): void {
    if (!this.hasLocalConfig()) return;
    const config = this.getLocalConfig() as Record<string, unknown>;
    const changed = group
      ? { ...config, [group]: { ...this.getLocalConfig(group), [key]: value } }
      : { ...config, [key]: value };
    lookup('screenServices').setLocalConfig(this.localConfigID, changed);
  }

  private hasLocalConfig(): boolean {
    if (!this.localConfigID) console.warn('Access to localConfig without localConfigID defined');
    return this.localConfigID !== '';
  }
}
