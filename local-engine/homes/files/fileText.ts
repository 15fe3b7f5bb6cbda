import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { isZipBytes } from '../../../src/engine/migration/zip';
import { readApart } from '../../base/readApart';
import type { Workspace } from '../../context';
import type { StoredFile } from './files';

const MB = 1024 * 1024;
const LARGEST = 50 * MB;
/** How many characters are kept at hand: a bot is shown the same files with each step. */
const KEPT = 20 * MB;

const known = new Map<string, string | null>();
/** The ids of those that could not be read within the limits. */
const tooHeavy = new Set<string>();

export const isTooHeavy = ({ id }: StoredFile): boolean => tooHeavy.has(id);

export const isPdf = ({ mime, name }: Pick<StoredFile, 'mime' | 'name'>): boolean =>
  mime === 'application/pdf' || /\.pdf$/i.test(name);

function keep(id: string, text: string | null): void {
  known.delete(id);
  known.set(id, text);
  let size = [...known.values()].reduce((sum, one) => sum + (one?.length ?? 0), 0);
  for (const [oldest, one] of known) {
    if (size <= KEPT || oldest === id) return;
    known.delete(oldest);
    size -= one?.length ?? 0;
  }
}

async function read(w: Workspace, file: StoredFile): Promise<string | null> {
  const isDrawing = file.mime === 'image/svg+xml';
  if (file.bytes > LARGEST || (file.mime.startsWith('image/') && !isDrawing)) return null;
  const content = await readFile(w.files.pathOf(file.id)).catch(() => null);
  if (!content) return null;
  const as = isPdf(file) ? 'pdf' : isZipBytes(content) && 'office';
  if (as) {
    try {
      return (await readApart(w.settings.readerPath, { as, content })) || null;
    } catch {
      tooHeavy.add(file.id);
      return null;
    }
  }
  const isText = file.mime.startsWith('text/') || (isUtf8(content) && !content.includes(0));
  return isText ? content.toString('utf8') : null;
}

/** What a file says; null when it holds no text that can be read. A stored file never changes. */
export async function readFileText(w: Workspace, file: StoredFile): Promise<string | null> {
  const text = known.has(file.id) ? (known.get(file.id) ?? null) : await read(w, file);
  keep(file.id, text);
  return text;
}
