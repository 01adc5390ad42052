import type { Code } from '../base/code.ts';

/** One person's membership in an item: role and state there. */
export class ItemUser {
  /** Taken out by a synchronisation; the item still lists the member until everybody has heard of it. */
  removed = false;
  messages?: unknown;

  constructor(
    public userCode?: Code,
    public name?: string,
    public invitation_accepted?: boolean,
    /** false: waits for an administrator. */
    public request_accepted?: boolean,
    /** Gets what the use of the item costs. */
    public costsReceiver?: boolean,
    /** 1 for an administrator of the item; as a number or as text. */
    public admin?: number | string,
    /** File name. */
    public picture?: string | null,
    public online?: boolean,
    /** Changed by the last synchronisation, and nobody has heard of it yet. */
    public objectDirty?: boolean,
  ) {}

  setMessages(messages: unknown): void {
    this.messages = messages;
  }
}
