import { type ControllerName, type Controllers, register } from '../registry.ts';
import { registerView, type ScreenClass } from '../views.ts';

/** Functions are called as the real ones are, and may answer anything; data may be as little as a test needs. */
type Fake<C> = {
  [A in keyof C]?: C[A] extends (...options: infer O) => unknown ? { call(...options: O): unknown }['call'] : unknown;
};

/** Registers a stand-in that has just the operations that the test needs. */
export function registerFake<K extends ControllerName>(name: K, fake: Fake<Controllers[K]>): void {
  register(name, fake as Controllers[K]);
}

/** Registers a screen of their own under any name. */
export function registerFakeView(name: string, view: ScreenClass): void {
  registerView(name as never, view as never);
}
