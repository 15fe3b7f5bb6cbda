import { defineConfig } from 'vite';

/** Builds the service worker as one classic script beside the client, which must be built first. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist/client',
    emptyOutDir: false,
    target: 'es2022',
    lib: { entry: 'src/sw/sw.ts', formats: ['iife'], name: 'tolvaShell', fileName: () => 'sw.js' },
  },
});
