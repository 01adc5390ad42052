/*
 * Builds a client that carries the digest of one script and lets a service deliver it. The script
 * file goes into the service's folder twice, first exactly as the client was built for, then
 * altered. A mark that the script sets on the root element tells a newly opened browser whether it
 * ran.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import { expect, onTestFinished, test } from 'vitest';
import { openBrowser, Service } from './journey.ts';

const SCRIPT = "document.documentElement.dataset.corrected = 'yes';";

/** A client that trusts this one script. */
async function buildTrusting(script: string): Promise<string> {
  const folder = mkdtempSync(join(tmpdir(), 'korvalta-client-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  const digest = createHash('sha384').update(script).digest('base64');
  await build({
    logLevel: 'error',
    define: { 'import.meta.env.VITE_OVERWRITES_INTEGRITY': JSON.stringify(`sha384-${digest}`) },
    build: { outDir: folder, emptyOutDir: true },
  });
  return folder;
}

test("the service's correction script runs only when it is the one that the client was built for", async () => {
  const service = await Service.start({ KORVALTA_CLIENT: await buildTrusting(SCRIPT) });
  const file = join(service.folder, 'overwrites', 'overwrites.js');
  const isCorrected = async (): Promise<boolean> => {
    const page = await openBrowser(service);
    // Without this wait, a missing mark could mean only that the page wasn't ready yet.
    await page.getByRole('button', { name: 'Sign up' }).waitFor();
    return page.evaluate(() => document.documentElement.dataset.corrected === 'yes');
  };
  writeFileSync(file, SCRIPT);
  expect(await isCorrected()).toBe(true);
  // Only a comment is added, so the code would still set the mark if it ran; what differs is the
  // digest.
  writeFileSync(file, `${SCRIPT} // and something else`);
  expect(await isCorrected()).toBe(false);
});
