import type { Dirent } from 'node:fs';
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

export const listEntries = (folder: string): Promise<Dirent[]> =>
  readdir(folder, { withFileTypes: true }).catch(() => []);

/**
 * Returns the bytes that a file, or a folder with all of its content, takes on the disk. Files
 * that are deleted during the measurement count as 0.
 */
export async function measureSize(path: string): Promise<number> {
  const found = await stat(path).catch(() => null);
  if (!found?.isDirectory()) return found?.size ?? 0;
  const sizes = (await listEntries(path)).map((entry) =>
    // Symbolic links are not followed, because those in browser profiles lead to files outside
    // the folder.
    entry.isSymbolicLink() ? 0 : measureSize(join(path, entry.name)),
  );
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0);
}
