import type { Code } from '../base/code.ts';

/**
 * Names that are called already and have no owner yet, with just the operations called: when the owner comes, its
 * line here goes.
 */
declare module '../base/registry.ts' {
  interface Controllers {
    controllerItemTracking: {
      initComponent(): void;
      startTracking(options: { params: { itemCode: Code; successCallback: (started: boolean) => void } }): void;
      /** `silent` asks nothing: the trip is kept when it names "movement". */
      stopTracking(options: { params: { abortAll?: boolean; itemCode?: Code; silent?: string[] } }): void;
      resumTracking(): void;
    };
  }
}
