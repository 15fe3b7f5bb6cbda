import { defineConfig } from 'vite';

/** What the phone app adds to the page: one plain script that runs before the client. */
export default defineConfig({
  publicDir: false,
  build: {
    outDir: 'dist/client',
    emptyOutDir: false,
    target: 'es2022',
    lib: {
      entry: 'src/mobile-bridge/main.ts',
      formats: ['iife'],
      name: 'tolvaPhone',
      fileName: () => 'mobile-bridge/tolva-phone.js',
      cssFileName: 'mobile-bridge/tolva-mobile-bridge',
    },
  },
});
