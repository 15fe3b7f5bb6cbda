import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { isZipBytes } from '../../../src/engine/migration/zip';
import { readInSubprocess, UnreadableError } from '../../base/readInSubprocess';
import type { Workspace } from '../../context';
import type { StoredFile } from './files';
import { isPdfProblem, type PdfProblem } from './readPdf';

const MB = 1024 * 1024;
const MAX_FILE_BYTES = 50 * MB;
/**
 * The maximum length of all cached texts together, in characters. The cache saves time because
 * bots read the same files again and again.
 */
const CACHE_SIZE = 20 * MB;

const cache = new Map<string, string | null>();
/**
 * Files whose reader exceeded its limits of time or memory, by id. The machine may only have been
 * busy, so each file is tried again, after a delay that grows with every failure.
 */
const failures = new Map<string, { pause: number; until: number }>();
const FIRST_RETRY_DELAY = 60_000;

/** Files that nobody can open, by id. */
const pdfProblems = new Map<string, PdfProblem>();

export type FileProblem = PdfProblem | 'slow';

/** Returns why the last attempt to read a file gave no text, unless the file just has none. */
export const findReadingProblem = ({ id }: StoredFile): FileProblem | undefined =>
  failures.has(id) ? 'slow' : pdfProblems.get(id);

export const isPdf = ({ mime, name }: Pick<StoredFile, 'mime' | 'name'>): boolean =>
  mime === 'application/pdf' || /\.pdf$/i.test(name);

function addToCache(id: string, text: string | null): void {
  cache.delete(id);
  cache.set(id, text);
  let size = [...cache.values()].reduce((sum, one) => sum + (one?.length ?? 0), 0);
  for (const [oldest, one] of cache) {
    if (size <= CACHE_SIZE || oldest === id) return;
    cache.delete(oldest);
    size -= one?.length ?? 0;
  }
}

/** Throws if the reader fails. The next attempt may succeed. */
async function extractText(w: Workspace, file: StoredFile): Promise<string | null> {
  const isDrawing = file.mime === 'image/svg+xml';
  if (file.bytes > MAX_FILE_BYTES || (file.mime.startsWith('image/') && !isDrawing)) return null;
  const content = await readFile(w.files.pathOf(file.id));
  const as = isPdf(file) ? 'pdf' : isZipBytes(content) && 'office';
  if (as) {
    const { accountId } = w;
    const read = await readInSubprocess(w.settings.readerPath, { as, accountId, content });
    if (as !== 'pdf' || !isPdfProblem(read)) return read || null;
    pdfProblems.set(file.id, read);
    return null;
  }
  const isText = file.mime.startsWith('text/') || (isUtf8(content) && !content.includes(0));
  return isText ? content.toString('utf8') : null;
}

/**
 * Returns null if the file holds no readable text. Stored files never change, so texts are
 * cached.
 */
export async function readFileText(w: Workspace, file: StoredFile): Promise<string | null> {
  const { id } = file;
  const failure = failures.get(id);
  if (failure && w.clock.now() < failure.until) return null;
  try {
    const text = cache.has(id) ? (cache.get(id) ?? null) : await extractText(w, file);
    failures.delete(id);
    addToCache(id, text);
    return text;
  } catch (error) {
    if (error instanceof UnreadableError) {
      const pause = failure ? failure.pause * 5 : FIRST_RETRY_DELAY;
      failures.set(id, { pause, until: w.clock.now() + pause });
    }
    return null;
  }
}
