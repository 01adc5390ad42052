import { createHash, createHmac, randomBytes, randomInt, scrypt, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { CODE_DIGITS } from '../src/core/text-lengths.ts';

/** A value that nobody can guess: a token, a session, the name of a picture. */
export function randomToken(): string {
  return randomBytes(24).toString('base64url');
}

/** How such a value is stored. It is random enough for a fast hash. */
export function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('base64url');
}

/** Reading a password takes longer than its length grows, so nobody may send an endless one. */
export const LONGEST_PASSWORD = 200;

/** Passwords are stored slow to try, each with its own salt and the cost that it was stored with. */
export class Passwords {
  private readonly cost: Cost;
  private readonly nobody: string;

  /** One more doubles the work of each try. */
  constructor(doublings: number) {
    this.cost = { N: 2 ** doublings, r: 8, p: 3 };
    this.nobody = toStored(this.cost, Buffer.from('nobody'), Buffer.alloc(32));
  }

  async hash(password: string): Promise<string> {
    const salt = randomBytes(16);
    return toStored(this.cost, salt, await slowHash(password, salt, this.cost));
  }

  /** Takes as long without a stored password as with one, so that the time doesn't tell whether there is an account. */
  async isRight(password: string, stored: string | null | undefined): Promise<boolean> {
    const [N, r, p, salt, expected] = (stored ?? this.nobody).split('$') as [string, string, string, string, string];
    const cost = { N: Number(N), r: Number(r), p: Number(p) };
    const isReadable = password.length <= LONGEST_PASSWORD;
    const hash = await slowHash(isReadable ? password : '', Buffer.from(salt, 'base64url'), cost);
    return isSame(hash, Buffer.from(expected, 'base64url')) && Boolean(stored) && isReadable;
  }
}

/**
 * The codes from the mails. Three digits are tried in no time, so they are stored under a key that doesn't lie in the
 * database.
 */
export class ConfirmationCodes {
  private readonly key: Buffer;

  constructor(folder: string) {
    const file = join(folder, 'secret.key');
    if (!existsSync(file)) writeFileSync(file, randomBytes(32), { mode: 0o600, flush: true });
    this.key = readFileSync(file);
  }

  make(): string {
    return String(randomInt(10 ** CODE_DIGITS)).padStart(CODE_DIGITS, '0');
  }

  /** `pending` names what the code confirms: the same code is stored differently each time. */
  hash(code: string, pending: string): string {
    return createHmac('sha256', this.key).update(`${pending} ${code}`).digest('base64url');
  }

  isCode(code: string, pending: string, stored: string): boolean {
    return isSame(Buffer.from(this.hash(code, pending)), Buffer.from(stored));
  }
}

interface Cost {
  N: number;
  r: number;
  p: number;
}

function toStored({ N, r, p }: Cost, salt: Buffer, hash: Buffer): string {
  return [N, r, p, salt.toString('base64url'), hash.toString('base64url')].join('$');
}

function slowHash(password: string, salt: Buffer, cost: Cost): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const options = { ...cost, maxmem: 256 * cost.N * cost.r };
    scrypt(password.normalize('NFC'), salt, 32, options, (error, hash) => (error ? reject(error) : resolve(hash)));
  });
}

function isSame(first: Buffer, second: Buffer): boolean {
  return first.length === second.length && timingSafeEqual(first, second);
}
