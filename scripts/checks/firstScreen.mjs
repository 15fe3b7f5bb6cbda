// What the browser must load before the conversation can be read, and its budget.
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';

const budget = 150 * 1024;
const client = join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'dist', 'client');
const manifest = JSON.parse(readFileSync(join(client, '.vite', 'manifest.json'), 'utf8'));

/** Modules that load on demand, and are demanded by the first screen. */
const atOnce = JSON.parse(readFileSync(new URL('./firstScreen.json', import.meta.url), 'utf8'));

const files = new Map();
function add(key) {
  const chunk = manifest[key];
  if (!chunk || files.has(chunk.file)) return;
  if (chunk.file.endsWith('.js')) {
    files.set(chunk.file, brotliCompressSync(readFileSync(join(client, chunk.file))).length);
  }
  for (const next of chunk.imports ?? []) add(next);
  for (const next of chunk.dynamicImports ?? []) if (atOnce.includes(next)) add(next);
}
const entry = Object.keys(manifest).find((key) => manifest[key].isEntry);
if (!entry) throw new Error('The build has no entry.');
add(entry);

const total = [...files.values()].reduce((sum, size) => sum + size, 0);
const kilobytes = (size) => `${(size / 1024).toFixed(1)} KB`;
if (process.argv.includes('--list')) {
  for (const [file, size] of [...files].sort((a, b) => b[1] - a[1]))
    console.log(kilobytes(size), file);
}
console.log(
  `first screen: ${kilobytes(total)} of JavaScript (brotli), budget ${kilobytes(budget)}`,
);
process.exit(total <= budget ? 0 : 1);
