import { defineConfig } from 'vite';

/** The offline shell's worker: one plain script beside the client, which is built first. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist/client',
    emptyOutDir: false,
    target: 'es2022',
    lib: { entry: 'src/sw/sw.ts', formats: ['iife'], name: 'tolvaShell', fileName: () => 'sw.js' },
  },
});
