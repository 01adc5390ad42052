import './tokens.css';
import './base.css';
import './gestures.ts';
import { type Anim, animate } from './animation.ts';
import { cssSize } from './dom.ts';
import { endSignal } from './end-signal.ts';
import { type FloatingOptions, Overlay } from './floating.ts';
import { type MarkupValue, setContent } from './markup.ts';
import { type ListenerMap, Observable } from './observable.ts';

export interface ComponentEvents {
  beforeshow: [component: Component];
  /** Once, when the component stands in the page; children come first. */
  afterrender: [component: Component];
  /** After the first rendering and after every later layout. */
  afterlayout: [component: Component];
  show: [component: Component];
  /** At the end of the exit animation. */
  hide: [component: Component];
  /** A veto keeps the card from being switched in. */
  beforeactivate: [component: Component];
  beforedeactivate: [component: Component];
  activate: [component: Component];
  deactivate: [component: Component];
  destroy: [component: Component];
}

type Inherited = 'Events' | 'el' | 'owner' | 'rendered' | 'isDestroyed' | 'isObservable';
/** What `create` takes: the class's own fields, and listeners for its events. */
export type Config<T extends Observable> = Partial<Omit<T, Inherited>> & { listeners?: ListenerMap<T['Events']> };

const components = new WeakMap<Element, Component>();

/**
 * A piece of the page with a life cycle. Its fields are its defaults; make one with `create`, whose configuration
 * wins over them:
 *
 *     Button.create({ text: text('save'), handler: () => this.save() })
 *
 * `el` exists from then on. A subclass builds its content in `initComponent`, after calling the base's.
 */
export class Component extends Observable<ComponentEvents> implements FloatingOptions {
  el!: HTMLElement;
  owner?: Component;
  rendered = false;

  id = '';
  tag: keyof HTMLElementTagNameMap = 'div';
  baseCls = '';
  cls = '';
  /** A look of the component: adds the class baseCls + "-" + ui. */
  ui = '';
  html: MarkupValue = '';
  /** Accessible name of a component whose content doesn't say it. */
  ariaLabel = '';
  role = '';
  width?: number | string;
  height?: number | string;
  flex?: number;
  hidden = false;
  disabled = false;
  /** Inside a panel: stands above or below the body. */
  dock?: 'top' | 'bottom';
  /** For the handlers of this component: what it stands for. */
  data: unknown = undefined;

  floating = false;
  centered = false;
  modal = false;
  fullscreen = false;
  hideOnMaskTap = false;
  stopMaskTapEvent = false;
  keepsFocus = false;
  x?: number;
  y?: number;
  /** Where a floating component is put; the page by default. */
  renderTo?: HTMLElement;
  /** The animation of the last `show`, used again for `hide`. */
  showAnimation?: Anim | string;

  private overlay?: Overlay;
  private abort = new AbortController();

  static create<T extends Component>(this: new () => T, config: Config<T> = {}): T {
    const component = new this();
    const { listeners, ...fields } = config as Config<Component>;
    Object.assign(component, fields);
    component.build();
    if (listeners) component.addListener(listeners as ListenerMap<ComponentEvents>);
    component.initComponent();
    return component;
  }

  /** The component that an element belongs to. */
  static of(target: EventTarget | null): Component | undefined {
    for (let el = target as Element | null; el; el = el.parentElement) {
      const component = components.get(el);
      if (component) return component;
    }
    return undefined;
  }

  /** Ends with the component; for listeners and requests of the platform that take a signal. */
  get signal(): AbortSignal {
    return this.abort.signal;
  }

  private build(): void {
    this.el = document.createElement(this.tag);
    components.set(this.el, this);
    if (this.id) this.el.id = this.id;
    this.addCls(this.baseCls, this.ui && `${this.baseCls}-${this.ui}`, this.cls);
    if (this.ariaLabel) this.el.setAttribute('aria-label', this.ariaLabel);
    if (this.role) this.el.setAttribute('role', this.role);
    if (this.width !== undefined) this.setWidth(this.width);
    if (this.height !== undefined) this.setHeight(this.height);
    if (this.flex !== undefined) this.el.style.flex = `${this.flex} ${this.flex} 0`;
    if (this.hidden) this.el.classList.add('x-hidden-display');
    if (this.disabled) this.setDisabled(true);
  }

  /** Builds the content. */
  protected initComponent(): void {
    if (this.html !== '') this.setHTML(this.html);
  }

  /** Listens on an element, or on window or document, for as long as the component lives. */
  listen<K extends keyof HTMLElementEventMap>(
    target: EventTarget,
    name: K,
    fn: (event: HTMLElementEventMap[K]) => void,
    options: AddEventListenerOptions = {},
  ): void {
    target.addEventListener(name, fn as EventListener, { ...options, signal: this.signal });
  }

  /** Runs a function once after a while, unless the component is gone by then. */
  later(ms: number, fn: () => void): () => void {
    const timer = setTimeout(() => {
      cancel();
      fn();
    }, ms);
    const cancel = this.own(() => clearTimeout(timer));
    return cancel;
  }

  /** Puts the component into the page or into another component. */
  render(target: Element | Component, before: Element | null = null): this {
    const parent = target instanceof Component ? target.getTargetEl() : target;
    // An element that stands in its place keeps the focus.
    if (this.el.parentElement !== parent || this.el.nextElementSibling !== before) parent.insertBefore(this.el, before);
    if (parent.isConnected) {
      this.markRendered();
      this.doComponentLayout();
    }
    return this;
  }

  /** The element that holds the content. */
  getTargetEl(): HTMLElement {
    return this.el;
  }

  /** Tells that the element stands in the page; a container does so for its children first. */
  markRendered(): void {
    if (this.rendered) return;
    this.rendered = true;
    this.afterRender();
    this.fireEvent('afterrender', this);
  }

  protected afterRender(): void {}

  /** Styles do the layout; this is the moment at which sizes can be read. */
  doComponentLayout(): void {
    if (!this.rendered) {
      this.render(this.renderTo ?? document.body);
      return;
    }
    this.afterLayout();
    this.fireEvent('afterlayout', this);
  }

  protected afterLayout(): void {}

  /** Lays out a floating component that is shown in a moment, so that its first frame only has to move it. */
  prepareShow(): void {
    this.overlay ??= new Overlay(this);
    this.overlay.prepare();
  }

  show(anim?: Anim | string | boolean): this {
    if (!this.fireEvent('beforeshow', this)) return this;
    this.hidden = false;
    this.el.classList.remove('x-hidden-display');
    if (this.floating) {
      this.overlay ??= new Overlay(this);
      this.overlay.open();
    }
    if (!this.rendered)
      this.render(this.el.parentElement ?? this.renderTo ?? document.body, this.el.nextElementSibling);
    const animation = this.resolveAnimation(anim);
    if (animation) {
      this.showAnimation = animation;
      animate(this.el, animation);
    }
    this.onShow();
    this.fireEvent('show', this);
    return this;
  }

  protected onShow(): void {}

  /** After a change of `fullscreen`, `centered` or `modal`. */
  updateFloating(): void {
    this.overlay?.update();
    if (this.rendered) this.doComponentLayout();
  }

  /** `hidden` is true at once, "hide" comes when the animation has ended. */
  hide(anim?: Anim | string | boolean): this {
    if (this.hidden) return this;
    this.hidden = true;
    const end = (): void => {
      if (!this.hidden || this.isDestroyed) return;
      this.el.classList.add('x-hidden-display');
      this.fireEvent('hide', this);
    };
    this.overlay?.close();
    const animation = this.resolveAnimation(anim);
    if (animation && this.rendered) {
      const after = typeof animation === 'string' ? undefined : animation.after;
      const options = typeof animation === 'string' ? { type: animation } : animation;
      animate(
        this.el,
        {
          ...options,
          after() {
            end();
            after?.();
          },
        },
        true,
      );
    } else {
      end();
    }
    return this;
  }

  private resolveAnimation(anim: Anim | string | boolean | undefined): Anim | string | undefined {
    if (anim === false) return undefined;
    return anim === undefined || anim === true ? this.showAnimation : anim;
  }

  setVisible(visible: boolean, anim?: Anim | string | boolean): void {
    if (visible === !this.hidden) return;
    if (visible) this.show(anim);
    else this.hide(anim);
  }

  /** Shows a floating component beside an element, with an arrow that points at it. */
  showBy(target: Element | Component, anim?: Anim | string | boolean, sideways = false, arrow = true): this {
    if (!this.floating) return this;
    const el = target instanceof Component ? target.el : target;
    this.x = 0;
    this.y = 0;
    this.show(anim);
    if (arrow) this.overlay?.showArrow();
    this.alignTo(el, sideways, 20);
    return this;
  }

  alignTo(target: Element, sideways: boolean, distance: number): void {
    this.overlay?.alignTo(target, sideways, distance);
  }

  setDisabled(disabled: boolean): void {
    this.disabled = disabled;
    this.el.classList.toggle('x-item-disabled', disabled);
    if (disabled) this.el.setAttribute('aria-disabled', 'true');
    else this.el.removeAttribute('aria-disabled');
  }

  enable(): void {
    this.setDisabled(false);
  }

  disable(): void {
    this.setDisabled(true);
  }

  addCls(...names: string[]): void {
    const classes = names.join(' ').split(/\s+/).filter(Boolean);
    this.el.classList.add(...classes);
  }

  removeCls(...names: string[]): void {
    const classes = names.join(' ').split(/\s+/).filter(Boolean);
    this.el.classList.remove(...classes);
  }

  setWidth(width: number | string): void {
    this.width = width;
    this.el.style.width = cssSize(width);
  }

  setHeight(height: number | string): void {
    this.height = height;
    this.el.style.height = cssSize(height);
  }

  setHTML(html: MarkupValue): this {
    this.html = html;
    setContent(this.getTargetEl(), html);
    return this;
  }

  override getBubbleTarget(): Observable | undefined {
    return this.owner;
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    this.fireEvent('destroy', this);
    this.overlay?.close();
    this.onDestroy();
    this.owner?.detach(this);
    endSignal(this.abort);
    super.destroy();
    this.el.remove();
  }

  protected onDestroy(): void {}

  /** Forgets a child that is being destroyed; containers override it. */
  detach(_child: Component): void {}
}
