import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { findJourneyBrowser, quietBrowser } from './scripts/browser.mjs';

export default defineConfig<{ byPhone: boolean }>({
  testDir: 'browser-tests',
  globalSetup: './browser-tests/buildFirst.ts',
  outputDir: 'dist/results/journeys',
  fullyParallel: true,
  // A journey is an engine, a browser of several processes and the one that steers them.
  workers: Math.max(1, Math.floor(availableParallelism() * 0.75)),
  // Only for what never ends: a busy machine must not decide a test.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  // `npm test` tells by name what works only the second time: it is a fault, of the journey or of the
  // product.
  retries: 0,
  reporter: [['list'], ['json', { outputFile: 'dist/results/journeys.json' }]],
  use: {
    viewport: { width: 1280, height: 800 },
    launchOptions: { executablePath: findJourneyBrowser() ?? undefined, args: quietBrowser },
    // A trace costs as much as the journey itself: `--trace on` records one that failed.
    screenshot: 'only-on-failure',
    // It would fetch the whole client for each journey. Those that go offline allow it.
    serviceWorkers: 'block',
  },
  // The long ones begin first, or everybody waits for them at the end.
  projects: [
    { name: 'long', grep: /@long/ },
    { name: 'short', grepInvert: /@long/ },
    // The client must not notice how its calls travel.
    { name: 'phone', grep: /@phone/, use: { byPhone: true } },
  ],
});
