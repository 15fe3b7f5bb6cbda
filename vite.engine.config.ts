import { defineConfig } from 'vite';

/** The local engine and the programs that it starts, as files for Node; their libraries stay in
 * node_modules. */
export default defineConfig({
  publicDir: false,
  build: {
    ssr: true,
    outDir: 'dist/engine',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      input: {
        'main.js': 'local-engine/main.ts',
        // Servers that people have connected start it by this name, also after an update.
        'tolva-openapi-mcp-runner.mjs': 'local-engine/reach/mint/runner.ts',
      },
      output: { entryFileNames: '[name]', chunkFileNames: '[name]-[hash].js' },
    },
  },
});
