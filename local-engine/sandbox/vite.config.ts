import { readFileSync } from 'node:fs';
import { defineConfig, type Plugin } from 'vite';
import { libraryFiles } from './libraries.ts';

const pages = (): Plugin => ({
  name: 'tolva-sandbox-pages',
  generateBundle() {
    const page = readFileSync(new URL('./canvas.html', import.meta.url), 'utf8');
    for (const generation of ['v2', 'v3']) {
      this.emitFile({
        type: 'asset',
        fileName: `canvas.${generation}.html`,
        source: page.replace('GENERATION', generation),
      });
    }
    for (const [name, source] of libraryFiles()) {
      this.emitFile({ type: 'asset', fileName: `v1/lib/${name}`, source });
    }
  },
});

/** Builds what the sandbox host serves: the page that runs apps, its script and the libraries. */
export default defineConfig({
  publicDir: false,
  plugins: [pages()],
  build: {
    outDir: 'dist/sandbox',
    emptyOutDir: true,
    target: 'es2022',
    lib: {
      entry: 'local-engine/sandbox/main.ts',
      formats: ['iife'],
      name: 'tolvaSandbox',
      fileName: () => 'v1/canvas.js',
    },
  },
});
