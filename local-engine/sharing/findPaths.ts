import { stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, isAbsolute, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The name in `--config=a` and in `PYTHONPATH=a`. */
export const valueName = /^[\w-]+=/;

/**
 * Returns the full path that a word names, or null. On Windows, `\\name\folder` is left out, because
 * the owner's sign-in would be sent there.
 */
export function toPath(word: string): string | null {
  if (/^file:/i.test(word)) {
    try {
      return fileURLToPath(word);
    } catch {
      return null;
    }
  }
  // Python also understands `~ann`.
  const path = word.replace(/^(~|~[\w.-]+(?=[\\/])|\$HOME|\$\{HOME\})(?=[\\/]|$)/, homedir());
  const isForeign = process.platform === 'win32' && /^[\\/]{2}/.test(path);
  return isAbsolute(path) && !isForeign ? resolve(path) : null;
}

export interface NamedPath {
  path: string;
  kind: 'folder' | 'file' | null;
}

export const findKind = (path: string): Promise<NamedPath['kind']> =>
  stat(path).then(
    (stats) => (stats.isDirectory() ? 'folder' : 'file'),
    () => null,
  );

/** Where a full path begins in a text. Addresses such as `https://a` are left out. */
const pathStart = /(?<![\w.~$}\\/-])(~[\w.-]*|\$HOME|\$\{HOME\}|[a-z]:)?[\\/](?![\\/])/gi;
const MAX_PATH_LENGTH = 500;

/** Returns the longest path at the beginning of a text that exists, or else the shortest one. */
async function findLongestPath(text: string): Promise<(NamedPath & { end: number }) | null> {
  let longest: (NamedPath & { end: number }) | null = null;
  for (const { index: end } of text.matchAll(/[^\w.~\\/-]|$/g)) {
    const path = toPath(text.slice(0, end));
    if (path === null) break;
    const kind = await findKind(path);
    if (kind || !longest) longest = { path, kind, end };
    if (!kind && (await findKind(dirname(path))) === null) break;
  }
  return longest;
}

/**
 * Returns the full paths in a text. Names can contain blanks, and something else can follow, as in
 * `server.py:mcp`, `notes[all]` and `/home/ann/notes:/app`.
 */
export async function findPaths(text: string): Promise<NamedPath[]> {
  const found: NamedPath[] = [];
  const plainText = text.replace(/:\/\/\/?(?=[a-z]:[\\/]|\/)/gi, ' ');
  let foundUntil = 0;
  for (const { index } of plainText.matchAll(pathStart)) {
    if (index < foundUntil) continue;
    const [line = ''] = plainText.slice(index, index + MAX_PATH_LENGTH).split('\n');
    const longest = await findLongestPath(line);
    if (!longest) continue;
    found.push({ path: longest.path, kind: longest.kind });
    foundUntil = index + longest.end;
  }
  return found;
}
