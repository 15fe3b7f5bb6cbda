import { defineConfig } from 'vite';

/** The local engine as one file for Node; its libraries stay in node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: 'local-engine/main.ts',
    outDir: 'dist/engine',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: { output: { entryFileNames: 'main.js' } },
  },
});
