import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { isZipBytes } from '../../../src/engine/migration/zip';
import { readApart, Unreadable } from '../../base/readApart';
import type { Workspace } from '../../context';
import type { StoredFile } from './files';

const MB = 1024 * 1024;
const LARGEST = 50 * MB;
/** How many characters are kept at hand: a bot is shown the same files with each step. */
const KEPT = 20 * MB;

const known = new Map<string, string | null>();
/** The ids of those whose reader was ended, for now. They took more than they may, or the machine was
 * busy: only another try tells, and each may take as long as the first. */
const tooHeavy = new Map<string, { pause: number; until: number }>();
const FIRST_PAUSE = 60_000;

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

/** Throws when it fails, which says nothing about the next time. */
async function read(w: Workspace, file: StoredFile): Promise<string | null> {
  const isDrawing = file.mime === 'image/svg+xml';
  if (file.bytes > LARGEST || (file.mime.startsWith('image/') && !isDrawing)) return null;
  const content = await readFile(w.files.pathOf(file.id));
  const as = isPdf(file) ? 'pdf' : isZipBytes(content) && 'office';
  if (as) {
    const { accountId } = w;
    return (await readApart(w.settings.readerPath, { as, accountId, content })) || null;
  }
  const isText = file.mime.startsWith('text/') || (isUtf8(content) && !content.includes(0));
  return isText ? content.toString('utf8') : null;
}

/** What a file says; null when it holds no text that can be read. A stored file never changes. */
export async function readFileText(w: Workspace, file: StoredFile): Promise<string | null> {
  const { id } = file;
  const failure = tooHeavy.get(id);
  if (failure && w.clock.now() < failure.until) return null;
  try {
    const text = known.has(id) ? (known.get(id) ?? null) : await read(w, file);
    tooHeavy.delete(id);
    keep(id, text);
    return text;
  } catch (error) {
    if (error instanceof Unreadable) {
      const pause = failure ? failure.pause * 5 : FIRST_PAUSE;
      tooHeavy.set(id, { pause, until: w.clock.now() + pause });
    }
    return null;
  }
}
