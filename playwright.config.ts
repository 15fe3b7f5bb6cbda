import { availableParallelism } from 'node:os';
import { defineConfig } from '@playwright/test';
import { findTestBrowser, headlessSwitches } from './scripts/browser.mjs';
import { findUnixTests } from './scripts/unixTests.ts';

export default defineConfig<{ usesPhoneTransport: boolean }>({
  testDir: 'browser-tests',
  testIgnore: findUnixTests('browser-tests'),
  globalSetup: './browser-tests/globalSetup.ts',
  outputDir: 'dist/results/browser',
  fullyParallel: true,
  // Each worker runs an engine, a browser with several processes, and the test itself.
  workers: Math.max(1, Math.floor(availableParallelism() * 0.75)),
  // These limits only stop tests that would never end. A busy machine must not make a test fail.
  timeout: 240_000,
  expect: { timeout: 60_000 },
  // `npm test` repeats failed tests itself and lists those that pass only at the second try. They
  // reveal a bug in the test or in the product.
  retries: 0,
  reporter: [['list'], ['json', { outputFile: 'dist/results/browser.json' }]],
  use: {
    viewport: { width: 1280, height: 800 },
    launchOptions: { executablePath: findTestBrowser() ?? undefined, args: headlessSwitches },
    // A trace takes as long as the test itself. Run with `--trace on` to record a failed test.
    screenshot: 'only-on-failure',
    // The service worker would download the whole client for each test. Tests that go offline
    // allow it.
    serviceWorkers: 'block',
  },
  // The long tests start first. Otherwise they would still run when all others have finished.
  projects: [
    { name: 'long', grep: /@long/ },
    { name: 'short', grepInvert: /@long/ },
    // Repeats some tests through the transport of the phone app, which must make no difference to
    // the client.
    { name: 'phone', grep: /@phone/, use: { usesPhoneTransport: true } },
  ],
});
