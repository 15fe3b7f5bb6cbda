// What the browser must load before the conversation can be read, and its budget.
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { brotliCompressSync } from 'node:zlib';

const budget = 150 * 1024;
const client = join(dirname(fileURLToPath(import.meta.url)), '..', '..', 'dist', 'client');
const page = readFileSync(join(client, 'index.html'), 'utf8');

/** The page itself names these files: its own module and those fetched side by side with it. */
const files = [...page.matchAll(/<(?:script|link)\b[^>]*>/g)]
  .map(([tag]) => tag)
  .filter((tag) => /type="module"|rel="modulepreload"/.test(tag))
  .map((tag) => /(?:src|href)="\/([^"]+\.js)"/.exec(tag)?.[1])
  .filter((file) => file !== undefined);
if (files.length < 2) throw new Error('The page does not name the files of its first screen.');

const sizes = files.map((file) => ({
  file,
  size: brotliCompressSync(readFileSync(join(client, file))).length,
}));
const total = sizes.reduce((sum, { size }) => sum + size, 0);
const kilobytes = (size) => `${(size / 1024).toFixed(1)} KB`;
if (process.argv.includes('--list')) {
  for (const { file, size } of sizes) console.log(kilobytes(size), file);
}
console.log(
  `first screen: ${kilobytes(total)} of JavaScript (brotli), budget ${kilobytes(budget)}`,
);
process.exit(total <= budget ? 0 : 1);
