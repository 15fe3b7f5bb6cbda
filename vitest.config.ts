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
          include: ['src/**/*.test.{ts,tsx}'],
          setupFiles: ['src/i18n/testTexts.ts', 'src/testSetup.ts'],
          testTimeout: 20_000,
          restoreMocks: true,
          unstubGlobals: true,
        },
      },
      {
        test: {
          name: 'engine',
          environment: 'node',
          include: ['local-engine/**/*.test.ts', 'scripts/**/*.test.ts'],
          testTimeout: 20_000,
          restoreMocks: true,
        },
      },
    ],
  },
});
