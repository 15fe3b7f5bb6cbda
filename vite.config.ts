import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { chunkGroups } from './scripts/build/chunks.ts';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';
import { lightIcons } from './scripts/build/lightIcons.ts';
import { notices } from './scripts/build/notices.ts';
import { pagePolicy } from './scripts/build/pagePolicy.ts';
import { preloadFirstScreen } from './scripts/build/preloadFirstScreen.ts';
import { standIns } from './scripts/build/standIns.ts';
import { straightImports } from './scripts/build/straightImports.ts';

const engine = `http://127.0.0.1:${process.env.PORT ?? 18899}`;

export default defineConfig({
  plugins: [
    react(),
    interfaceTexts(),
    notices(),
    lightIcons(),
    straightImports(),
    preloadFirstScreen(),
    pagePolicy(),
  ],
  resolve: { alias: standIns(import.meta.dirname) },
  // Diagrams and colours load their parts one by one.
  worker: { format: 'es' },
  build: {
    outDir: 'dist/client',
    emptyOutDir: true,
    target: 'es2022',
    sourcemap: false,
    // Grammars and diagrams are large, and load when a message needs them.
    chunkSizeWarningLimit: 3000,
    modulePreload: false,
    rolldownOptions: {
      // Windows that lie in one file name each other as if they lay apart.
      checks: { ineffectiveDynamicImport: false },
      output: {
        codeSplitting: chunkGroups(import.meta.dirname),
        // The first screen names all files that load later; readable names would cost it a KB.
        chunkFileNames: 'assets/[hash].js',
        assetFileNames: 'assets/[hash][extname]',
      },
    },
  },
  server: {
    port: 5173,
    proxy: {
      // The engine answers only its own pages, so requests go on under its own host and origin.
      '^/(?:api|__tolva-staging)/': {
        target: engine,
        changeOrigin: true,
        ws: true,
        configure(proxy) {
          proxy.on('proxyReq', (request) => {
            // A live app, which has none, must stay a stranger.
            const origin = request.getHeader('origin');
            if (origin && origin !== 'null') request.setHeader('origin', engine);
          });
          proxy.on('proxyReqWs', (request) => {
            if (request.getHeader('origin') !== 'null') request.setHeader('origin', engine);
          });
        },
      },
      '/connector-hub': { target: engine, changeOrigin: true },
      '/mobile-bridge': { target: engine, changeOrigin: true },
    },
  },
});
