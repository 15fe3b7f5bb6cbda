import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { createChunkGroups } from './scripts/build/chunks.ts';
import { contentSecurityPolicy } from './scripts/build/contentSecurityPolicy.ts';
import { directImports } from './scripts/build/directImports.ts';
import { interfaceTexts } from './scripts/build/interfaceTexts.ts';
import { createLibraryAliases } from './scripts/build/libraryReplacements.ts';
import { licenseNotices } from './scripts/build/licenseNotices.ts';
import { preloadFirstScreen } from './scripts/build/preloadFirstScreen.ts';
import { stripIconKeys } from './scripts/build/stripIconKeys.ts';

const engineUrl = `http://127.0.0.1:${process.env.PORT ?? 18899}`;

export default defineConfig({
  plugins: [
    react(),
    interfaceTexts(),
    licenseNotices(),
    stripIconKeys(),
    directImports(),
    preloadFirstScreen(),
    contentSecurityPolicy(),
  ],
  resolve: { alias: createLibraryAliases(import.meta.dirname) },
  // Workers are ES modules, because diagrams and syntax highlighting load their parts on demand.
  worker: { format: 'es' },
  build: {
    outDir: 'dist/client',
    emptyOutDir: true,
    target: 'es2022',
    sourcemap: false,
    // Grammars and diagrams are large, but load only when a message needs them.
    chunkSizeWarningLimit: 3000,
    modulePreload: false,
    rolldownOptions: {
      // Lazily loaded windows in the same chunk import each other dynamically. That is intended,
      // so the warning is off.
      checks: { ineffectiveDynamicImport: false },
      output: {
        codeSplitting: createChunkGroups(import.meta.dirname),
        // The first screen contains the names of all files that load later. Readable names would
        // make it 1 KB larger.
        chunkFileNames: 'assets/[hash].js',
        assetFileNames: 'assets/[hash][extname]',
      },
    },
  },
  server: {
    port: 5173,
    proxy: {
      // The engine accepts requests only from its own pages, so the proxy replaces the host and
      // the origin.
      '^/(?:api|__tolva-staging)/': {
        target: engineUrl,
        changeOrigin: true,
        ws: true,
        configure(proxy) {
          proxy.on('proxyReq', (request) => {
            // A live app has the origin "null", which must stay, so that the engine still refuses
            // the app.
            const origin = request.getHeader('origin');
            if (origin && origin !== 'null') request.setHeader('origin', engineUrl);
          });
          proxy.on('proxyReqWs', (request) => {
            if (request.getHeader('origin') !== 'null') request.setHeader('origin', engineUrl);
          });
        },
      },
      '/connector-hub': { target: engineUrl, changeOrigin: true },
      '/mobile-bridge': { target: engineUrl, changeOrigin: true },
    },
  },
});
