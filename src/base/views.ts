import type { PanelLifecycle } from './panel-lifecycle.ts';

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
export function registerView(name: string, view: ScreenClass): void {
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
