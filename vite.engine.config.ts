import { defineConfig } from 'vite';
import { pageScripts } from './scripts/build/pageScripts.ts';

/**
 * These packages are not bundled. They have native parts for each operating system, read files
 * beside them, or load only when they are needed.
 */
const externalPackages = [
  'libsql',
  '@sqlite.org/sqlite-wasm',
  'ssh2',
  'playwright-core',
  'imapflow',
  'nodemailer',
  'sharp',
];

/**
 * Builds the local engine and the programs that it starts for Node. Most packages are bundled,
 * because finding hundreds of files in `node_modules` takes longer than running them.
 */
export default defineConfig({
  publicDir: false,
  plugins: [pageScripts()],
  ssr: { noExternal: true, external: externalPackages },
  build: {
    ssr: true,
    outDir: 'dist/engine',
    emptyOutDir: true,
    target: 'node20',
    rollupOptions: {
      input: {
        'main.js': 'local-engine/main.ts',
        'fileReaderProcess.js': 'local-engine/fileReaderProcess.ts',
        'tablesProcess.js': 'local-engine/workspaces/data/tablesProcess.ts',
        // Connected servers are stored with this file name in their start command, so it must
        // never change.
        'tolva-openapi-mcp-runner.mjs': 'local-engine/integrations/mint/runner.ts',
      },
      output: { entryFileNames: '[name]', chunkFileNames: '[name]-[hash].js' },
    },
  },
});
