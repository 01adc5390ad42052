import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FastifyInstance } from 'fastify';
import { onTestFinished } from 'vitest';
import type { AccountAnswer, Answer, AppConfigAnswer, SyncEntryCode, SyncObject } from '../../src/core/protocol.ts';
import { createApp } from '../app.ts';
import type { Path } from '../path.ts';
import { registerPaths } from '../register-paths.ts';
import type { Settings } from '../settings.ts';
import { TestTree } from './tree.ts';

/** Of every `TestUser`. */
export const PASSWORD = 'Regenschirm-481';

/** An answer as tests look at it: with the fields of every path. */
export type AnyAnswer = Answer & AccountAnswer & AppConfigAnswer & Record<string, unknown>;

export interface Running {
  app: FastifyInstance;
  address: string;
  folder: string;
}

/** A service over a folder of its own, with further paths if a test has some. Both are gone when the test ends. */
export async function startService(settings: Partial<Settings> = {}, paths: Path[] = []): Promise<Running> {
  const folder = temporaryFolder();
  const app = await createApp({
    dataFolder: folder,
    clientFolder: join(folder, 'client'),
    passwordCost: 8,
    promotionsPerDay: 0,
    ...settings,
  });
  onTestFinished(() => app.close());
  registerPaths(app, app.service, paths);
  const address = await app.listen({ host: app.service.settings.host, port: 0 });
  return { app, address, folder };
}

export function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'korvalta-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

/** Sends requests as the client in one browser does, cookies included. */
export class TestClient {
  readonly address: string;
  readonly cookies = new Map<string, string>();

  constructor(address: string) {
    this.address = address;
  }

  /** `path` as the client names it: "treeData", "bin/appConfig". */
  async send(path: string, params: Record<string, unknown> = {}, file?: Uint8Array): Promise<AnyAnswer> {
    const url = path.startsWith('bin/') ? `app/${path.slice(4)}` : `app/1.8/${path}`;
    const form = file ? new FormData() : new URLSearchParams();
    if (file) (form as FormData).append('file', new Blob([file as BlobPart], { type: 'image/jpeg' }), 'picture.jpg');
    for (const [name, value] of Object.entries(params)) form.append(name, String(value ?? ''));
    const response = await this.fetch(url, { method: 'POST', body: form });
    return (await response.json()) as AnyAnswer;
  }

  async fetch(path: string, options: RequestInit = {}): Promise<Response> {
    const cookie = [...this.cookies].map(([name, value]) => `${name}=${value}`).join('; ');
    const response = await fetch(`${this.address}/${path}`, { ...options, headers: { cookie, ...options.headers } });
    for (const line of response.headers.getSetCookie()) {
      const [, name, value] = /^([^=]+)=([^;]*)/.exec(line)!;
      if (value) this.cookies.set(name!, value);
      else this.cookies.delete(name!);
    }
    return response;
  }

  /** The three steps of a new account; answers that to the last one. */
  async signUp({ app }: Pick<Running, 'app'>, email: string, password: string): Promise<AnyAnswer> {
    await this.send('account', { action: 'add', email, pw: password });
    return this.send('account', { action: 'confirm', confirmationCode: codeFor(app, email), pw: password });
  }

  logIn(email: string, password: string): Promise<AnyAnswer> {
    return this.send('account', { action: 'weblogin', email, pw: password, enc: false });
  }
}

/** Somebody who has an account and has logged in. His tree holds what the answers have told him. */
export class TestUser extends TestClient {
  readonly email: string;
  readonly tree = new TestTree();

  private constructor(address: string, email: string) {
    super(address);
    this.email = email;
  }

  static async signUp(running: Running, name: string): Promise<TestUser> {
    const user = new TestUser(running.address, `${name.toLowerCase()}@example.org`);
    const { sync } = await user.signUp(running, user.email, PASSWORD);
    user.tree.apply(sync!);
    await user.ask('userData', { action: 'insert', name });
    return user;
  }

  get userCode(): number {
    return Number(this.tree.config?.userCode);
  }

  /** Sends a request as the synchronised tree does, and takes what the answer brings. */
  async ask(path: string, params: Record<string, unknown> = {}, file?: Uint8Array): Promise<AnyAnswer> {
    const answer = await this.send(path, { sy_ts: this.tree.syncTime, sy_id: this.tree.messageKey, ...params }, file);
    if (answer.sync) this.tree.apply(answer.sync);
    return answer;
  }

  /** What a client knows that logs in anew. */
  async startAgain(): Promise<TestTree> {
    const browser = new TestClient(this.address);
    await browser.logIn(this.email, PASSWORD);
    const { sync } = await browser.send('account', { action: 'init', email: this.email });
    const tree = new TestTree();
    tree.apply(sync!);
    return tree;
  }
}

/** The code in the newest mail to an address. */
export function codeFor(app: FastifyInstance, email: string): string {
  const mail = app.service.outbox.mails.find(({ to }) => to === email);
  return mail?.text.match(/\b\d{3}\b/)?.[0] ?? '';
}

/** A code that isn't this one. */
export function otherThan(code: string): string {
  return String((Number(code) + 1) % 1000).padStart(3, '0');
}

/** What an answer's `sync` part says on one subject. */
export function synced<C extends SyncEntryCode>({ sync }: Answer, code: C): SyncObject<C> | undefined {
  return sync?.data.find((entry) => entry.code === code)?.object as SyncObject<C> | undefined;
}
