import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [react(), interfaceTexts()],
        test: {
          name: 'client',
          environment: 'jsdom',
          pool: 'threads',
          include: ['src/**/*.test.tsx'],
          setupFiles: ['src/i18n/testTexts.ts', 'src/testSetup.ts'],
          testTimeout: 60_000,
          restoreMocks: true,
          unstubGlobals: true,
        },
      },
      {
        plugins: [react(), interfaceTexts()],
        test: {
          // Rules need no page, which takes most of the time. A file that needs one says so in its
          // first line: // @vitest-environment jsdom
          name: 'rules',
          environment: 'node',
          // Loading the same modules anew for each file would take longer than the tests.
          pool: 'threads',
          isolate: false,
          include: ['src/**/*.test.ts'],
          setupFiles: ['src/i18n/testTexts.ts'],
          testTimeout: 60_000,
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
          testTimeout: 60_000,
          restoreMocks: true,
        },
      },
    ],
  },
});
