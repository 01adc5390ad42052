/**
 * Late-bound names: the one road to code that stands above the caller or beside it. Whoever owns a name declares
 * it, so that every call is checked:
 *
 *     declare module '../base/registry.ts' {
 *       interface Controllers { controllerViews: ViewController }
 *     }
 *     register('controllerViews', new ViewController());
 */
// biome-ignore lint/suspicious/noEmptyInterface: extended from each owner's file
export interface Controllers {}

export type ControllerName = keyof Controllers & string;

type ActionName<C> = { [A in keyof C]: C[A] extends (...args: never[]) => unknown ? A : never }[keyof C] & string;
type ActionOptions<F> = F extends (...args: infer A) => unknown ? (A extends [] ? object : NonNullable<A[0]>) : never;
type ActionResult<F> = F extends (...args: never[]) => infer R ? R : never;

const objects = new Map<string, unknown>();

/** A missing name is a mistake of ours: it throws, unless the running client has chosen to log it. */
let onMissing = (message: string): void => {
  throw new Error(message);
};

export function reportMissing(report: (message: string) => void): void {
  onMissing = report;
}

/** A later registration takes the place of an earlier one. */
export function register<K extends ControllerName>(name: K, object: Controllers[K]): void {
  objects.set(name, object);
}

export function isRegistered(name: ControllerName): boolean {
  return objects.has(name);
}

export function lookup<K extends ControllerName>(name: K): Controllers[K] {
  if (!objects.has(name)) onMissing(`Nothing is registered as "${name}"`);
  return objects.get(name) as Controllers[K];
}

/**
 * Calls an action of a controller. The request object itself is handed on, since some actions write into it, and
 * the action's own result comes back.
 */
export function dispatch<K extends ControllerName, A extends ActionName<Controllers[K]>>(
  request: { controller: K; action: A } & ActionOptions<Controllers[K][A]>,
): ActionResult<Controllers[K][A]> {
  const controller = lookup(request.controller) as unknown as Record<string, unknown> | undefined;
  const action = controller?.[request.action];
  if (typeof action !== 'function') {
    if (controller) onMissing(`"${request.controller}" has no action "${request.action}"`);
    return undefined as ActionResult<Controllers[K][A]>;
  }
  return action.call(controller, request);
}

/** The object, when somebody has registered it: for what is called only where it exists. */
export function registered<K extends ControllerName>(name: K): Controllers[K] | undefined {
  return objects.get(name) as Controllers[K] | undefined;
}
