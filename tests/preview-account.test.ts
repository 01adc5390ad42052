import { expect, test } from 'vitest';
import { logIn, openBrowser, Service, SOON } from './journey.ts';

test('the preview account shows its demonstration at once, with pictures', async () => {
  const service = await Service.start();
  const page = await openBrowser(service, 'tablet');
  await logIn(page, 'preview@korvalta.example');
  const pictures = page.locator('#panelItems .x-list-item img');
  await expect.poll(() => pictures.count(), SOON).toBe(8);
  const areDrawn = () =>
    pictures.evaluateAll((list) => list.every((image) => (image as HTMLImageElement).naturalWidth > 0));
  await expect.poll(areDrawn, SOON).toBe(true);
});
