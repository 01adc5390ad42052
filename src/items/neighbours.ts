/** What the item screens call and nobody owns yet; when the owner of a name comes, its line here goes. */
declare module '../base/registry.ts' {
  interface Controllers {
    /** Shows which items are free in a period, and books several of them. */
    homeDateFilter: { onFilterDate(): void };
  }
}

export {};
