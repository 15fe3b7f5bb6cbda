import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import react from '@vitejs/plugin-react';
import { defineConfig, type UserWorkspaceConfig } from 'vitest/config';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';
import { notices } from './scripts/build/notices.ts';

/** Loading the same modules anew for each file takes longer than the tests, so most files share
 * them. Those that replace or forget modules need modules of their own. */
const apart = readdirSync(join(import.meta.dirname, 'src'), { recursive: true, encoding: 'utf8' })
  .filter((file) => /\.test\.tsx?$/.test(file))
  .map((file) => join('src', file))
  .filter((file) =>
    /vi\.(mock|resetModules)\(/.test(readFileSync(join(import.meta.dirname, file), 'utf8')),
  );

const patience = 'scripts/patientTests.ts';
/** Only for what never ends: a busy machine must not decide a test. */
const timeouts = { testTimeout: 240_000, hookTimeout: 240_000 };

const client: UserWorkspaceConfig['test'] = {
  environment: 'jsdom',
  pool: 'threads',
  setupFiles: [patience, 'src/i18n/testTexts.ts', 'src/testPage.ts', 'src/testSetup.ts'],
  ...timeouts,
  restoreMocks: true,
  unstubGlobals: true,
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
          include: ['src/**/*.test.tsx'],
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
          // Rules need no page, which takes most of the time. A file that needs one says so in its
          // first line: // @vitest-environment jsdom
          name: 'rules',
          environment: 'node',
          pool: 'threads',
          isolate: false,
          include: ['src/**/*.test.ts'],
          exclude: apart,
          setupFiles: [patience, 'src/i18n/testTexts.ts', 'src/testPage.ts'],
          ...timeouts,
          restoreMocks: true,
          unstubGlobals: true,
        },
      },
      {
        test: {
          name: 'engine',
          environment: 'node',
          isolate: false,
          include: ['local-engine/**/*.test.ts', 'scripts/**/*.test.ts'],
          globalSetup: 'local-engine/testReader.ts',
          setupFiles: [patience],
          ...timeouts,
          expect: { poll: { timeout: 20_000 } },
          restoreMocks: true,
        },
      },
    ],
  },
});
