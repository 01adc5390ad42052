import type { MessagesEntry, SyncEntry } from '../src/core/protocol.ts';
import type { Database } from './database.ts';

/** What a client has, and so what it still needs. */
export interface SyncRequest {
  userCode: number;
  /** Where he asks from. */
  loginCode?: number;
  /** The tick that the client has everything up to; 0: it has nothing, so it gets the whole tree. */
  since: number;
  /** The chat code that it has all messages up to. */
  messagesSince: number;
  /** Confirms a message that came with this request under a key of the client's own. */
  tempKey?: MessagesEntry['tempKey'];
  /** A conversation whose older messages are asked for: those before a chat code. */
  older?: { itemCode: number; otherCode: number; before: number };
}

/** What one subject has to tell: its entries, or none when nothing has changed. */
export type SyncSubject = (db: Database, request: SyncRequest) => SyncEntry[];
