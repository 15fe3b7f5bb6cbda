// The scripts that the page itself names: all that the browser needs until the conversation can be
// read. `npm run bench` looks in the browser whether it really loads no others before.
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';

const budget = 150 * 1024;
const client = join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'dist', 'client');
const page = readFileSync(join(client, 'index.html'), 'utf8');

const named = [
  ...page.matchAll(/<(?:script|link rel="modulepreload")[^>]* (?:src|href)="([^"]+)"/g),
]
  .map(([, path]) => path)
  .filter((path) => path.startsWith('/assets/'));
if (named.length < 3) throw new Error('The page names no scripts.');

const sizeOf = (file) => brotliCompressSync(readFileSync(join(client, file))).length;
const files = [...new Set(named)].map((file) => ({ file, size: sizeOf(file) }));
const total = files.reduce((sum, { size }) => sum + size, 0);
const kilobytes = (size) => `${(size / 1024).toFixed(1)} KB`;
if (process.argv.includes('--list')) {
  for (const { file, size } of files.sort((a, b) => b.size - a.size))
    console.log(kilobytes(size), file);
}
console.log(
  `first screen: ${kilobytes(total)} of JavaScript (brotli), budget ${kilobytes(budget)}`,
);
process.exit(total <= budget ? 0 : 1);
