import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { locateChromium } from './scripts/chromium.mjs';

// A test that is run by itself needs it, too.
process.env.CHROMIUM_PATH ||= locateChromium() ?? '';

/** What comes soon may take a while on a busy machine. */
const patience = { poll: { timeout: 30_000 } };

/**
 * Pure code in Node, components in a real browser, journeys through the built client against the local service: one
 * after the other, so that they don't take each other's time. Fingers and transitions need it as it passes, which a busy
 * machine doesn't always give; those tests have a second try.
 */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          expect: patience,
          environment: 'node',
          include: ['{src,service}/**/*.test.ts', 'floors.test.ts'],
          exclude: ['**/*.browser.test.ts'],
          testTimeout: 240_000,
          hookTimeout: 60_000,
          sequence: { groupOrder: 0 },
        },
      },
      {
        // Found too late, it would load the pages anew in the middle of a test.
        optimizeDeps: { include: ['leaflet'] },
        test: {
          name: 'browser',
          expect: patience,
          // Tests ask no foreign server for maps.
          env: { VITE_TILE_ADDRESS: '' },
          include: ['src/**/*.browser.test.ts'],
          testTimeout: 60_000,
          retry: 2,
          maxWorkers: 2,
          sequence: { groupOrder: 1 },
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: process.env.CHROMIUM_PATH } }),
            instances: [{ browser: 'chromium', viewport: { width: 390, height: 844 } }],
          },
        },
      },
      {
        test: {
          name: 'journeys',
          expect: patience,
          environment: 'node',
          include: ['tests/**/*.test.ts'],
          retry: 2,
          maxWorkers: 3,
          sequence: { groupOrder: 2 },
          testTimeout: 240_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
