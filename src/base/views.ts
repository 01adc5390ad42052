import { slideLeft } from './animation.ts';
import type { PanelLifecycle } from './panel-lifecycle.ts';
import { type Controllers, dispatch } from './registry.ts';

/**
 * Every screen by its name, so that the compiler sees a misspelt one and a wrong `viewConfig`. The module of a
 * screen adds it:
 *
 *     declare module '../base/views.ts' {
 *       interface Views { panelFuel: PanelFuel }
 *     }
 *     registerView('panelFuel', PanelFuel);
 */
// biome-ignore lint/suspicious/noEmptyInterface: extended from each screen's file
export interface Views {}

export type ViewName = keyof Views & string;

/** A screen is a class; `showRendered` and `popUp` are read before one is made. */
export interface ScreenClass {
  new (): PanelLifecycle;
  create(config?: object): PanelLifecycle;
  popUp?: typeof PanelLifecycle.popUp;
  showRendered?: boolean;
}

/** Loads the module that registers the screen. */
type Loader = () => Promise<unknown>;

const classes = new Map<string, ScreenClass>();
const loaders = new Map<string, Loader>();

/**
 * Makes a screen known by its name, either at once or as something that loads when it is first shown. Screens of
 * the start and those shown as pop-ups are registered as classes.
 */
export function registerView<K extends ViewName>(name: K, view: ScreenClass & (new () => Views[K])): void {
  classes.set(name, view);
}

export function registerViewLoader(names: string[], load: Loader): void {
  for (const name of names) loaders.set(name, load);
}

/** Entries to a screen are shown only when there is one. */
export function hasView(name: string): boolean {
  return classes.has(name) || loaders.has(name);
}

/** The class, when its code is here. */
export function getView(name: string): ScreenClass | undefined {
  return classes.get(name);
}

export async function loadView(name: string): Promise<ScreenClass> {
  const known = classes.get(name);
  if (known) return known;
  const load = loaders.get(name);
  if (!load) throw new Error(`There is no screen "${name}"`);
  await load();
  const view = classes.get(name);
  if (!view) throw new Error(`Its module doesn't register the screen "${name}"`);
  return view;
}

/** Loads the code of screens ahead of their use. */
export async function preloadViews(names: string[]): Promise<void> {
  for (const name of names) if (hasView(name)) await loadView(name);
}

type ViewRequest = Parameters<Controllers['controllerViews']['showView']>[0];

/** How a screen is opened, where that differs from the usual. */
export interface ViewOptions
  extends Pick<
    ViewRequest,
    | 'abortDisplayedMessages'
    | 'data'
    | 'force'
    | 'onShow'
    | 'onViewActivated'
    | 'onViewReady'
    | 'showRendered'
    | 'showWait'
    | 'wait'
  > {
  /** Without it, the screen slides in from the right. */
  anim?: ViewRequest['anim'];
  /** How to come back: without it, to the screen shown now; false: not at all. */
  history?: ViewRequest['history'];
  /** Fields of the screen's class; `id: false` makes it anew every time. */
  config?: Omit<Exclude<ViewRequest['config'], (() => unknown) | undefined>, 'viewConfig'>;
}

/** The keys that a screen names itself, without the "any other" of all screens. */
type Named<C> = { [Key in keyof C as string extends Key ? never : number extends Key ? never : Key]: C[Key] };

export type ViewConfigOf<K> = K extends ViewName
  ? Views[K] extends { viewConfig: infer C }
    ? Named<C>
    : never
  : never;

type OpenArguments<C> = object extends C
  ? [viewConfig?: C, options?: ViewOptions]
  : [viewConfig: C, options?: ViewOptions];

/** Opens a screen, a sheet or a pop-up. `viewConfig` is what this showing is about. */
export function openView<K extends ViewName>(view: K, ...[viewConfig, options]: OpenArguments<ViewConfigOf<K>>): void {
  openViewByName(view, viewConfig, options);
}

/** Makes a detail screen ahead that a tap is about to open. If nobody opens it, it goes again. */
export function prepareView<K extends ViewName>(view: K, viewConfig: ViewConfigOf<K>): void {
  dispatch({ controller: 'controllerViews', action: 'prepareView', view, config: { viewConfig } });
}

/** For names that come from data, and for screens that may be missing: those are offered only if `hasView`. */
export function openViewByName(view: string, viewConfig: object = {}, options: ViewOptions = {}): void {
  const { config, anim = slideLeft, history = true, ...others } = options;
  dispatch({
    controller: 'controllerViews',
    action: 'showView',
    ...others,
    view,
    config: { ...config, viewConfig },
    anim,
    history,
  });
}
