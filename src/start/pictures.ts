import { getImageUrl } from '../core/urls.ts';

/** In CSS pixels. What is larger belongs to screens that are no use without a connection. */
const LARGEST_SIGN = 64;

/**
 * Loads the signs of buttons and rows, and what the welcome shows after a log-out, so that the browser has them when
 * the connection is lost.
 */
export async function loadEverydayPictures(): Promise<void> {
  const { default: table } = await import('../../art/resources.tsv?raw');
  const rows = table.trim().split('\n').slice(1);
  const signs = rows.map((row) => row.split('\t')).filter(([, size]) => Number(size) <= LARGEST_SIGN);
  const names = ['web_korvalta_name_shadow_small.png', 'korvalta_bg_001.jpg', ...signs.map(([name]) => name!)];
  for (const name of names) await load(getImageUrl(name));
}

/** Asks whether it is still the same: then the browser keeps it for longer. What can't be loaded now is for later. */
async function load(address: string): Promise<void> {
  try {
    const answer = await fetch(address, { cache: 'no-cache', priority: 'low' });
    await answer.blob();
  } catch {
    // It is asked for again when it is shown.
  }
}
