import type { Code } from '../base/code.ts';
import type { ServerRequest } from '../core/neighbours.ts';

/**
 * What the model asks of the synchronised tree above it, as far as nobody has declared it: when the owner of the
 * name does, this goes.
 */
declare module '../base/registry.ts' {
  interface Controllers {
    TreeStore: {
      getUser(userCode: Code | undefined): { name: string } | undefined;
      getItem(code: Code, field?: 'itemCodePublic'): { itemCode: Code; name: string; info: string } | undefined;
      /** Sends a request and applies what its answer changes. */
      synchronize(request: ServerRequest): void;
      stopFrequentSynchronize(): void;
      getUserGroup(userGroupCode: Code): { getItemCodes(): string[]; getUserCodes(): string[] } | undefined;
      removeUserGroup(userGroupCode: Code, callback?: (success: boolean) => void): void;
      itemList: Iterable<{ userCode: Code; getUser(userCode: Code | undefined): unknown }>;
    };
  }
}
