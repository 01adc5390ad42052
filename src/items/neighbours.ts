import type { Code } from '../base/code.ts';
import type { MarkupValue } from '../base/markup.ts';
import type { Item } from '../model/item.ts';

/** What the item screens call and nobody owns yet; when the owner of a name comes, its line here goes. */
declare module '../base/registry.ts' {
  interface Controllers {
    controllerCosts: { newForm(options: { item: Item }): void };
    controllerCalendarForm: {
      showNewDateTimePicker(options: { itemCodes: Code[]; onAfterBooking: object; warnOnBack: boolean }): void;
    };
    controllerItemForm: { showSuggestions(options: { viewConfig: object; history: object }): void };
    /** Ends a booking or a trip. */
    itemOptions: {
      showItemOptions(options: { item: Item; mode: string; callback: (success: boolean) => void }): void;
      /** Whether a finished booking of the user waits for its end; its dialog is open then. */
      showOpenToCloseBookings(item: Item): boolean;
    };
    /** What happened in an item, as its chat tells it. */
    ItemChatHelper: {
      getChatItem(
        object: unknown,
        fromUserCode: Code | undefined,
        itemCode: Code,
      ): { toMarkup(): MarkupValue } | undefined;
    };
  }
}
