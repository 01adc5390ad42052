import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, type BrowserContextOptions, chromium, type Page } from 'playwright';
import { afterAll, expect, onTestFinished } from 'vitest';
import { publicTiles } from '../src/core/map-tiles.ts';

/** The built client in a real browser against the built service, as its users have them. */

/** As long as a busy machine may need for what a user sees at once. */
export const SOON = { timeout: 30_000 };

const PASSWORD = 'korvalta';
export const SIZES = {
  phone: { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true },
  tablet: { viewport: { width: 820, height: 1180 }, hasTouch: true },
  desktop: { viewport: { width: 1440, height: 900 } },
} satisfies Record<string, BrowserContextOptions>;

let browser: Promise<Browser> | undefined;
afterAll(async () => (await browser)?.close());

/** A service with the demonstration household and a data folder of its own; both are gone when the test ends. */
export class Service {
  address = '';
  /** The page with the mails, as the start prints it. */
  outbox = '';
  private process?: ChildProcess;
  readonly folder = mkdtempSync(join(tmpdir(), 'korvalta-journey-'));

  constructor(private readonly settings: NodeJS.ProcessEnv) {}

  /** `settings`: environment variables of the service. */
  static async start(settings: NodeJS.ProcessEnv = {}): Promise<Service> {
    const service = new Service(settings);
    onTestFinished(async () => {
      await service.stop();
      rmSync(service.folder, { recursive: true, force: true });
    });
    await service.restart();
    return service;
  }

  /** Starts again at the same address with the same data. */
  async restart(): Promise<void> {
    const env = {
      ...process.env,
      KORVALTA_PORT: this.address.split(':').at(-1) || '0',
      KORVALTA_DATA: this.folder,
      KORVALTA_PASSWORD_COST: '8',
      KORVALTA_PROMOTIONS: '0',
      ...this.settings,
    };
    const service = spawn(process.execPath, ['dist/service/main.js'], { env });
    this.process = service;
    let log = '';
    for (const stream of [service.stdout, service.stderr]) stream.on('data', (text) => (log += text));
    while (!/\/outbox.*\n/.test(log)) {
      if (service.exitCode !== null) throw new Error(`The service did not start: ${log}`);
      await Promise.race([once(service.stdout, 'data'), once(service, 'exit')]);
    }
    this.address = /http:\S+:\d+/.exec(log)![0];
    this.outbox = /http:\S+\/outbox\S+/.exec(log)![0];
  }

  async stop(signal: 'SIGTERM' | 'SIGKILL' = 'SIGTERM'): Promise<void> {
    const service = this.process;
    if (!service || service.exitCode !== null || service.signalCode !== null) return;
    const ended = once(service, 'exit');
    service.kill(signal);
    await ended;
  }

  async readMails(): Promise<string> {
    return (await fetch(this.outbox)).text();
  }

  /** The code in the newest mail. */
  async readCode(): Promise<string> {
    return /\b(\d{3})\b(?=\. )/.exec(await this.readMails())![1]!;
  }
}

interface Opening extends BrowserContextOptions {
  path?: string;
  /** Runs before the page is opened. */
  prepare?: (page: Page) => Promise<unknown>;
}

/** Somebody's browser, without a log-in. An error in the page fails the test. */
export async function openBrowser(
  { address }: Service,
  size: keyof typeof SIZES = 'phone',
  { path = '/', prepare, ...options }: Opening = {},
): Promise<Page> {
  browser ??= chromium.launch({ executablePath: process.env.CHROMIUM_PATH });
  const context = await (await browser).newContext({ ...SIZES[size], locale: 'en-GB', baseURL: address, ...options });
  await playTileServer(context);
  const errors: string[] = [];
  context.setDefaultTimeout(SOON.timeout);
  const page = await context.newPage();
  page.on('pageerror', ({ message }) => errors.push(message));
  onTestFinished(async () => {
    await context.close();
    expect(errors).toEqual([]);
  });
  await prepare?.(page);
  await page.goto(path);
  return page;
}

const TILE = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

/** Maps ask a server that isn't ours for their tiles. */
export async function playTileServer(context: BrowserContext): Promise<void> {
  const { origin } = new URL(publicTiles.address);
  const answer = { contentType: 'image/png', body: Buffer.from(TILE, 'base64') };
  await context.route(`${origin}/**`, (route) => route.fulfill(answer));
}

export async function logIn(
  page: Page,
  email: string,
  password = PASSWORD,
  { stay = false }: { stay?: boolean } = {},
): Promise<void> {
  await page.getByRole('button', { name: 'Log in' }).first().click();
  await page.getByPlaceholder('E-mail address').fill(email);
  await page.getByPlaceholder('Password').fill(password);
  if (stay) await page.getByLabel('Stay logged in').check();
  await page.getByPlaceholder('Password').press('Enter');
  await seeHome(page);
}

/** Logs in for good. */
export function stayLoggedIn(page: Page, email: string): Promise<void> {
  return logIn(page, email, PASSWORD, { stay: true });
}

export function seeHome(page: Page): Promise<void> {
  return page.locator('#panelItems').getByText('My items').waitFor();
}

/** Closes the hints that come up for somebody new. */
export async function closeHints(page: Page): Promise<void> {
  const hint = page.locator('.floatingPanelButtons').getByText('OK');
  let isThere = true;
  while (isThere) {
    isThere = await hint.click({ timeout: 2000 }).then(
      () => true,
      () => false,
    );
  }
}

/** What somebody new is asked after the log-in, and his answer: no more hints. */
export async function refuseHints(page: Page): Promise<void> {
  const question = page.locator('.ux-floating-overlay', { hasText: 'Shall we explain each screen' });
  await question.getByText('No hints', { exact: true }).click();
}

/** The home list explains itself further when one comes back to it. */
export function closeHint(page: Page, hasText = 'Find a free item'): Promise<void> {
  return page.locator('.ux-floating-overlay', { hasText }).getByText('OK', { exact: true }).click();
}
