// Checks the size of the scripts that the page itself refers to. The browser needs no others
// until the conversation is readable, which `npm run bench` verifies in the browser.
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';

const budget = 150 * 1024;
const client = join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'dist', 'client');
const page = readFileSync(join(client, 'index.html'), 'utf8');

const scriptPaths = [
  ...page.matchAll(/<(?:script|link rel="modulepreload")[^>]* (?:src|href)="([^"]+)"/g),
]
  .map(([, path]) => path)
  .filter((path) => path.startsWith('/assets/'));
if (scriptPaths.length < 3) throw new Error('Too few scripts found in dist/client/index.html.');

const sizeOf = (file) => brotliCompressSync(readFileSync(join(client, file))).length;
const files = [...new Set(scriptPaths)].map((file) => ({ file, size: sizeOf(file) }));
const total = files.reduce((sum, { size }) => sum + size, 0);
const kilobytes = (size) => `${(size / 1024).toFixed(1)} KB`;
if (process.argv.includes('--list')) {
  for (const { file, size } of files.sort((a, b) => b.size - a.size))
    console.log(kilobytes(size), file);
}
console.log(
  `first screen: ${kilobytes(total)} of JavaScript (brotli), budget ${kilobytes(budget)}`,
);
if (total > budget) {
  console.log(
    'Too large: `node scripts/checks/firstScreen.mjs --list` shows the size of each file.',
  );
}
process.exit(total <= budget ? 0 : 1);
