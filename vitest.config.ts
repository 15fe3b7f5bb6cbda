import { readdirSync, readFileSync } from 'node:fs';
import { join, sep } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserWorkspaceConfig } from 'vitest/config';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';
import { licenseNotices } from './scripts/build/licenseNotices.ts';
import { pageScripts } from './scripts/build/pageScripts.ts';
import { findUnixTests } from './scripts/unixTests.ts';

const testFiles = readdirSync(join(import.meta.dirname, 'src'), {
  recursive: true,
  encoding: 'utf8',
})
  .filter((file) => /\.test\.tsx?$/.test(file))
  .map((file) => {
    const path = `src/${file.replaceAll(sep, '/')}`;
    return { path, text: readFileSync(join(import.meta.dirname, path), 'utf8') };
  });

/**
 * Most test files share their modules, because loading them again for each file takes longer than
 * the tests. Files that mock or reset modules are isolated.
 */
const isolatedFiles = testFiles
  .filter(({ text }) => /vi\.(mock|resetModules)\(/.test(text))
  .map(({ path }) => path);

/**
 * Test files that need a DOM: all `.tsx` files, and those that begin with a comment
 * `@vitest-environment jsdom`. The others run without a DOM, because creating it takes most of the
 * time. The two kinds are separate projects, because a worker that switches between them has to
 * start again each time.
 */
const domTestFiles = testFiles
  .filter(
    ({ path, text }) => path.endsWith('.tsx') || text.startsWith('// @vitest-environment jsdom'),
  )
  .map(({ path }) => path);

const timeoutSetup = 'scripts/testTimeouts.ts';
/** These limits only stop tests that would never end. A busy machine must not make a test fail. */
const timeouts = {
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: 20_000 } },
};

const sharedOptions = {
  pool: 'threads' as const,
  // The order matters: the texts start in the language that the empty page of `testPage.ts` has
  // stored.
  setupFiles: [timeoutSetup, 'src/testPage.ts', 'src/i18n/testTexts.ts'],
  sequence: { setupFiles: 'list' as const },
  ...timeouts,
  restoreMocks: true,
  unstubGlobals: true,
};

// Node's own `localStorage`, which exists from version 25 on, would hide the one of the test page.
// Older versions refuse the option.
const hasWebStorage = process.allowedNodeEnvironmentFlags.has('--experimental-webstorage');

const clientOptions: UserWorkspaceConfig['test'] = {
  ...sharedOptions,
  environment: 'jsdom',
  execArgv: hasWebStorage ? ['--no-experimental-webstorage'] : [],
  setupFiles: [...sharedOptions.setupFiles, 'src/testSetup.ts'],
};

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [react(), interfaceTexts(), licenseNotices()],
        test: {
          ...clientOptions,
          name: 'client',
          isolate: false,
          include: domTestFiles,
          exclude: isolatedFiles,
        },
      },
      {
        plugins: [react(), interfaceTexts(), licenseNotices()],
        test: { ...clientOptions, name: 'client, isolated', include: isolatedFiles },
      },
      {
        plugins: [react(), interfaceTexts(), licenseNotices()],
        test: {
          ...sharedOptions,
          name: 'client, no DOM',
          environment: 'node',
          isolate: false,
          include: ['src/**/*.test.ts'],
          exclude: [...isolatedFiles, ...domTestFiles],
        },
      },
      {
        plugins: [pageScripts()],
        test: {
          name: 'engine',
          env: { TOLVA_TEST: '1', TOLVA_PATIENCE: '10' },
          environment: 'node',
          isolate: false,
          include: ['local-engine/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: findUnixTests(join(import.meta.dirname, 'local-engine')),
          globalSetup: 'local-engine/testReader.ts',
          setupFiles: [timeoutSetup],
          ...timeouts,
          restoreMocks: true,
        },
      },
    ],
  },
});
