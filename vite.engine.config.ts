import { defineConfig } from 'vite';

/** Libraries with parts for one system alone, and those that load only when they are needed. */
const apart = ['libsql', 'ssh2', 'playwright-core', 'imapflow', 'nodemailer', 'sharp'];

/** The local engine and the programs that it starts, as files for Node. Most of their libraries come
 * with them: finding hundreds of files in node_modules takes longer than running them. */
export default defineConfig({
  publicDir: false,
  ssr: { noExternal: true, external: apart },
  build: {
    ssr: true,
    outDir: 'dist/engine',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      input: {
        'main.js': 'local-engine/main.ts',
        'foreignReader.js': 'local-engine/foreignReader.ts',
        // Servers that people have connected start it by this name, also after an update.
        'tolva-openapi-mcp-runner.mjs': 'local-engine/integrations/mint/runner.ts',
      },
      output: { entryFileNames: '[name]', chunkFileNames: '[name]-[hash].js' },
    },
  },
});
