import type { ModelMessage } from 'ai';
import { getParts } from './mergeMessages';

type Part = Exclude<ModelMessage['content'], string>[number];

/** Returns what `formatFile` has noted about a part. */
export const getFileNotes = (part: Part) =>
  ('providerOptions' in part && part.providerOptions?.tolva) || {};

export const listParts = (messages: ModelMessage[]): Part[] =>
  messages.flatMap(({ content }): Part[] => [...getParts(content)]);

/** A picture or PDF that a request contains in its original format. */
interface SentFile {
  id: string;
  data: unknown;
  isPdf: boolean;
}

/** Returns the pictures and PDFs in a request, the newest first. */
export function listSentFiles(messages: ModelMessage[]): SentFile[] {
  const files = listParts(messages).flatMap((part): SentFile[] => {
    const id = String(getFileNotes(part).id);
    if (part.type === 'image') return [{ id, data: part.image, isPdf: false }];
    return part.type === 'file' ? [{ id, data: part.data, isPdf: true }] : [];
  });
  return [...new Map(files.reverse().map((file) => [file.id, file])).values()];
}

/**
 * Google accepts requests of 20 MB, and base64 encoding makes files a third larger. Other providers
 * accept more; their limits are learned from their errors.
 */
export const MAX_FILE_BYTES = 14 * 1024 * 1024;

const countBytes = ({ data }: SentFile): number => (data instanceof Uint8Array ? data.length : 0);

export const countFileBytes = (messages: ModelMessage[]): number =>
  listSentFiles(messages).reduce((sum, file) => sum + countBytes(file), 0);

/**
 * Returns the ids of the older files that exceed the limit together with the newer ones. The newest
 * file always fits.
 */
export function findFilesOverLimit(messages: ModelMessage[], maxBytes: number): string[] {
  let bytes = 0;
  const older = listSentFiles(messages).filter((file, index) => {
    bytes += countBytes(file);
    return index > 0 && bytes > maxBytes;
  });
  return older.map(({ id }) => id);
}

/** Returns the file at the place that an error names, such as `messages.2.content.1.image`. */
export function findNamedFile(
  reason: string,
  body: unknown,
  files: SentFile[],
): string | undefined {
  const [, ...path] =
    /\b(messages|input|contents)\W{1,2}(\d+)\W{1,2}(content|parts)\W{1,2}(\d+)/.exec(reason) ?? [];
  if (path.length === 0) return undefined;
  const part = path.reduce((value: unknown, key) => Object(value)[key], body);
  const sent = JSON.stringify(part) ?? '';
  const isSent = ({ data }: SentFile) =>
    data instanceof Uint8Array && sent.includes(Buffer.from(data).toString('base64'));
  return files.find(isSent)?.id;
}
