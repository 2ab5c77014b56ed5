import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { bundledText } from './scripts/bundled-text.mjs';
import { findChromium } from './scripts/chromium.mjs';

/** What a test waits for comes late on a busy machine. These only end the ones that wait in vain. */
const expect = { poll: { timeout: 30_000 } };
const testTimeout = 180_000;

export default defineConfig({
  test: {
    projects: [
      {
        // Beside the code, in a real browser: layout, selection and focus are real.
        plugins: [bundledText],
        test: {
          name: 'unit',
          include: ['scrutor/**/*.test.ts'],
          setupFiles: ['scrutor/testing.ts'],
          expect,
          testTimeout,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() } }),
            instances: [{ browser: 'chromium' }],
            viewport: { width: 1280, height: 800 },
          },
        },
      },
      {
        // The stand-in phone, and the built pages driven as a person would.
        test: {
          name: 'pages',
          include: ['phone/**/*.test.ts', 'tests/**/*.test.ts'],
          globalSetup: 'tests/setup.ts',
          environment: 'node',
          expect,
          testTimeout,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
