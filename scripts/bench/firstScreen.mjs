/*
 * Adds up the compressed size of the scripts that the browser requests before the first message
 * can be read. `markFirstText` leaves a mark in the page, and `measureFirstScreen` waits for it,
 * takes the script paths from the browser's resource timings and compresses the same files from
 * the build folder.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { brotliCompressSync } from 'node:zlib';
import { root } from '../setup.mjs';
import { openPage } from './page.mjs';

/** Runs in the page. Sets a performance mark when the first message is readable. */
function markFirstText() {
  const observer = new MutationObserver(() => {
    if (!document.querySelector('.message-list .message-md-seq58 p')) return;
    observer.disconnect();
    performance.mark('readable');
  });
  observer.observe(document, { childList: true, subtree: true });
}

/** Measures how much JavaScript the browser loads before the conversation is readable. */
export async function measureFirstScreen(browser, engine) {
  const { page, close } = await openPage(browser, engine, markFirstText);
  await page.waitForFunction(() => performance.getEntriesByName('readable').length > 0);
  const { readable, scripts } = await page.evaluate(() => {
    const [{ startTime: readable }] = performance.getEntriesByName('readable');
    const loaded = performance.getEntriesByType('resource');
    // A script counts if its loading began before the mark, even if it ended later.
    const scripts = loaded
      .filter(({ name, startTime }) => /\/assets\/.*\.js$/.test(name) && startTime < readable)
      .map(({ name }) => new URL(name).pathname);
    return { readable, scripts };
  });
  await close();
  // Compressing the files here makes the result independent of how the engine sends them.
  const sizes = scripts.map(
    (path) => brotliCompressSync(readFileSync(join(root, 'dist', 'client', path))).length / 1024,
  );
  return [
    {
      name: 'JavaScript loaded before the conversation is readable (brotli)',
      value: sizes.reduce((sum, size) => sum + size, 0),
      unit: 'KB',
      reference: `${scripts.length} files, ${Math.round(readable)} ms`,
      limit: 150,
    },
  ];
}
