import type { Anim } from '../base/animation.ts';
import type { Code } from '../base/code.ts';
import type { Item } from '../model/item.ts';

/** What the item screens call and nobody owns yet; when the owner of a name comes, its line here goes. */
declare module '../base/registry.ts' {
  interface Controllers {
    controllerItemForm: {
      /** `callback` runs when the user has picked one. */
      showSuggestions(options: { viewConfig: object; history: object; startup?: boolean; callback?: () => void }): void;
      editItem(options: { item: Item; anim: Anim; history: object }): void;
      showItemUsers(options: { item: Item; admin: boolean; autoAdd?: boolean; history: object }): void;
    };
    controllerStatistics: {
      showItemStatistics(options: { viewConfig: object; history: object; anim: Anim }): void;
    };
    /** Ends a booking or a trip. */
    itemOptions: {
      showItemOptions(options: {
        item: Item;
        mode?: string;
        /** The booking that is meant, when it isn't the one that runs. */
        bookingCode?: Code;
        callback: (success: boolean) => void;
      }): void;
      /** Whether a finished booking of the user waits for its end; its dialog is open then. */
      showOpenToCloseBookings(item: Item, options?: { force?: boolean; callback?: () => void }): boolean;
      initializeTracking(item: Item, options: { callback: (started: boolean) => void }): void;
    };
    /** Shows which items are free in a period, and books several of them. */
    homeDateFilter: { onFilterDate(): void };
  }
}
