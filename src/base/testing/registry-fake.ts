import { type ControllerName, type Controllers, register } from '../registry.ts';
import { registerView, type ScreenClass } from '../views.ts';

/** For tests: registers a stand-in that has just the operations that the test needs. */
export function registerFake<K extends ControllerName>(name: K, fake: Partial<Controllers[K]>): void {
  register(name, fake as Controllers[K]);
}

/** For tests: registers a screen of their own under any name. */
export function registerFakeView(name: string, view: ScreenClass): void {
  registerView(name as never, view as never);
}
