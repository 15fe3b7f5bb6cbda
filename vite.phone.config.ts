import { defineConfig } from 'vite';

/**
 * Builds the part of the page that the phone app needs: one classic script that runs before the
 * client.
 */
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
