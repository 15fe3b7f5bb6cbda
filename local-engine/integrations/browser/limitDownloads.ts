import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { BrowserContext } from 'playwright-core';
import { removeWhenFree } from '../../base/removeWhenFree';
import { repeat } from '../../base/repeat';

const CHECK_INTERVAL_MS = 500;

/** In bytes. */
export interface DownloadLimits {
  file: number;
  /** For all downloads together. */
  total: number;
}

/** Chromium names the file of a running download after its id. */
async function cancelDownload(context: BrowserContext, folder: string, name: string) {
  const session = await context.browser()?.newBrowserCDPSession();
  // Fails if the download is complete.
  await session?.send('Browser.cancelDownload', { guid: name.split('.')[0] ?? '' }).catch(() => {});
  await session?.detach();
  await removeWhenFree(join(folder, name));
}

/**
 * Cancels downloads that become too large, until the browser closes. Playwright does not tell the
 * size of a running download, and of some downloads nothing at all, so this watches their folder.
 */
export function limitDownloads(
  context: BrowserContext,
  folder: string,
  readLimits: () => DownloadLimits,
): void {
  const timer = repeat(CHECK_INTERVAL_MS, async () => {
    const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
    const names = entries.flatMap((entry) => (entry.isFile() ? entry.name : []));
    if (names.length === 0) return;
    let { file: maxBytes, total: freeBytes } = readLimits();
    for (const name of names) {
      // Chromium may just have renamed or deleted the file.
      const { size } = await stat(join(folder, name)).catch(() => ({ size: 0 }));
      if (size > Math.min(maxBytes, freeBytes)) await cancelDownload(context, folder, name);
      else freeBytes -= size;
    }
  });
  context.once('close', () => clearInterval(timer));
}
