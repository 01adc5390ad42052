/*
 * Takes three configurations in a row and looks at the elements they leave in the document. Each
 * call builds on the page.mandant of the one before, so their order matters.
 */
import { expect, test } from 'vitest';
import { App, page } from './app.ts';
import { initMandant } from './tenant.ts';

const addresses = (): (string | null | undefined)[] => [
  document.querySelector('#mandant_css')?.getAttribute('href'),
  document.querySelector('#mandant_js')?.getAttribute('src'),
];

test("a tenant's style sheet and script are loaded once, and give way to another tenant's", () => {
  App.config.appStatus = 2;
  initMandant({ isKorvalta: false, mandantCode: 7, css: true, js: true });
  expect(addresses()).toEqual(['res/mandant/7/css/mandant.css', 'res/mandant/7/js/mandant.js']);
  expect(page.mandant?.mandantCode).toBe(7);
  expect(document.body.classList).toContain('kv_mandant');

  const script = document.querySelector('#mandant_js');
  initMandant({ isKorvalta: false, mandantCode: 7, css: true, js: true });
  // The very same element, since an equal code skips loadResources.
  expect(document.querySelector('#mandant_js')).toBe(script);

  initMandant({ isKorvalta: false, mandantCode: 8, css: true });
  // Both old elements are removed first, and without js no new script follows.
  expect(addresses()).toEqual(['res/mandant/8/css/mandant.css', undefined]);
});
