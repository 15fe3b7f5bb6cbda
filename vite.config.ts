import type { ClientRequest, IncomingMessage } from 'node:http';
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
      // The engine accepts requests only from its own pages, so the proxy replaces the host, and the
      // origin of this page. The origins of other pages stay, so that the engine refuses them.
      '^/(?:api|__tolva-staging)/': {
        target: engineUrl,
        changeOrigin: true,
        ws: true,
        configure(proxy) {
          const replaceOrigin = (request: ClientRequest, { headers }: IncomingMessage) => {
            if (headers.origin === `http://${headers.host}`) request.setHeader('origin', engineUrl);
          };
          proxy.on('proxyReq', replaceOrigin);
          proxy.on('proxyReqWs', replaceOrigin);
        },
      },
      '/connector-hub': { target: engineUrl, changeOrigin: true },
      '/mobile-bridge': { target: engineUrl, changeOrigin: true },
    },
  },
});
