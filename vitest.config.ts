import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserWorkspaceConfig } from 'vitest/config';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';
import { notices } from './scripts/build/notices.ts';

const testFiles = readdirSync(join(import.meta.dirname, 'src'), {
  recursive: true,
  encoding: 'utf8',
})
  .filter((file) => /\.test\.tsx?$/.test(file))
  .map((file) => {
    const path = join('src', file);
    return { path, text: readFileSync(join(import.meta.dirname, path), 'utf8') };
  });

/** Loading the same modules anew for each file takes longer than the tests, so most files share
 * them. Those that replace or forget modules need modules of their own. */
const apart = testFiles
  .filter(({ text }) => /vi\.(mock|resetModules)\(/.test(text))
  .map(({ path }) => path);

/** Rules need no page, which takes most of the time. A file that needs one says so in its first line:
 * // @vitest-environment jsdom. Together they keep their page; a worker that changes between files
 * with and without one begins anew each time. */
const withPage = testFiles
  .filter(
    ({ path, text }) => path.endsWith('.tsx') || text.startsWith('// @vitest-environment jsdom'),
  )
  .map(({ path }) => path);

const patience = 'scripts/patientTests.ts';
/** Only for what never ends: a busy machine must not decide a test. */
const timeouts = {
  testTimeout: 240_000,
  hookTimeout: 240_000,
  expect: { poll: { timeout: 20_000 } },
};

const rules = {
  pool: 'threads' as const,
  // The texts begin in the language that an empty page remembers.
  setupFiles: [patience, 'src/testPage.ts', 'src/i18n/testTexts.ts'],
  sequence: { setupFiles: 'list' as const },
  ...timeouts,
  restoreMocks: true,
  unstubGlobals: true,
};

const client: UserWorkspaceConfig['test'] = {
  ...rules,
  environment: 'jsdom',
  setupFiles: [...rules.setupFiles, 'src/testSetup.ts'],
};

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [react(), interfaceTexts(), notices()],
        test: {
          ...client,
          name: 'client',
          isolate: false,
          include: withPage,
          exclude: apart,
        },
      },
      {
        plugins: [react(), interfaceTexts(), notices()],
        test: { ...client, name: 'client apart', include: apart },
      },
      {
        plugins: [react(), interfaceTexts(), notices()],
        test: {
          ...rules,
          name: 'rules',
          environment: 'node',
          isolate: false,
          include: ['src/**/*.test.ts'],
          exclude: [...apart, ...withPage],
        },
      },
      {
        test: {
          name: 'engine',
          env: { TOLVA_TEST: '1', TOLVA_PATIENCE: '10' },
          environment: 'node',
          isolate: false,
          include: ['local-engine/**/*.test.ts', 'scripts/**/*.test.ts'],
          globalSetup: 'local-engine/testReader.ts',
          setupFiles: [patience],
          ...timeouts,
          restoreMocks: true,
        },
      },
    ],
  },
});
