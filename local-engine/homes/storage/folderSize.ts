import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

export const entriesOf = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => []);

/** What a file, or a folder with all that is in it, takes on the disk. What goes meanwhile takes nothing. */
export async function sizeOf(path: string): Promise<number> {
  const found = await stat(path).catch(() => null);
  if (!found?.isDirectory()) return found?.size ?? 0;
  const sizes = (await entriesOf(path)).map((entry) =>
    // A browser links to places elsewhere.
    entry.isSymbolicLink() ? 0 : sizeOf(join(path, entry.name)),
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
