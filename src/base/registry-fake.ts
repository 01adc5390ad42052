import { type ControllerName, type Controllers, register } from './registry.ts';

/** For tests: registers a stand-in that has just the operations that the test needs. */
export function registerFake<K extends ControllerName>(name: K, fake: Partial<Controllers[K]>): void {
  register(name, fake as Controllers[K]);
}
