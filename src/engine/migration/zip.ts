/*
 * Reads zip archives that are held in memory, within fixed limits. The end record leads to the
 * directory, the directory yields entries, and an entry's offset leads to its local header and
 * data. Reading is a separate, later step that takes the same bytes again, and the text and byte
 * readers both draw on one chunk generator. Output sizes are remembered per buffer, so the limit
 * on real output spans several reads of one archive.
 */
import { inflateChunks } from './inflate';
import { concatBytes } from './jsonStream';

const MIB = 1024 * 1024;
/**
 * `archive` limits three things: the length of the file, the sum of the declared sizes and the
 * real output. `entry` limits the declared size of one file.
 */
export const ZIP_LIMITS = { archive: 128 * MIB, entry: 128 * MIB, entries: 2000 };

export type ZipErrorCode =
  | 'not-a-zip'
  | 'archive-too-large'
  | 'too-many-files'
  | 'broken-directory'
  | 'unsafe-path'
  | 'broken-entry'
  | 'locked'
  | 'entry-too-large'
  | 'unsupported-compression';

/**
 * The code is also the message, so callers can tell errors apart by `code` without parsing text.
 */
export class ZipError extends Error {
  constructor(readonly code: ZipErrorCode) {
    super(code);
  }
}

/**
 * Values are copied from the directory and are not verified there. `size` is the declared size,
 * and `offset` points to the local header, not to the data.
 */
export interface ZipEntry {
  name: string;
  method: number;
  compressedSize: number;
  size: number;
  offset: number;
  /** The entry is protected by a password. */
  isLocked: boolean;
}

/** Returns true if the file begins like a zip archive. The archive may be empty. */
export const isZipBytes = (bytes: Uint8Array): boolean =>
  bytes.length > 4 && bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] === 3 || bytes[2] === 5);

/** Rejects every name that could lead out of the archive. */
export function isSafeZipPath(name: string): boolean {
  if (!name || name.length > 1024) return false;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: the pattern rejects control characters
  if (/[\u0000-\u001f\\]|^\/|^[a-z]:/i.test(name)) return false;
  const segments = name.split('/');
  // The last segment is checked separately because it is empty for a folder: "data/" gives "data"
  // and "". An empty segment elsewhere, as in "a//b", is rejected.
  const last = segments.pop();
  return last !== '.' && last !== '..' && !segments.some((one) => ['', '.', '..'].includes(one));
}

/**
 * The array may be a view into a larger buffer, so its offset and length must be passed on.
 */
const toDataView = (bytes: Uint8Array) =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const decodeName = (bytes: Uint8Array) =>
  new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);

/**
 * `bytes` is the fixed part of a record, before its name and other variable fields. All numbers in
 * the records are little-endian.
 */
export const END_RECORD = { signature: 0x06054b50, bytes: 22, comment: 65535 };
export const DIRECTORY_ENTRY = { signature: 0x02014b50, bytes: 46 };
export const LOCAL_HEADER = { signature: 0x04034b50, bytes: 30 };

function findEndRecord(view: DataView): number {
  const last = view.byteLength - END_RECORD.bytes;
  // The record is followed by a comment of unknown length, so the search runs backwards from the
  // last possible position. For a file shorter than 22 bytes `last` is negative and the loop
  // doesn't run.
  for (let at = last; at >= Math.max(0, last - END_RECORD.comment); at--) {
    if (view.getUint32(at, true) === END_RECORD.signature) return at;
  }
  throw new ZipError('not-a-zip');
}

/** Returns the files of an archive in their original order, without folders. */
export function readZipDirectory(bytes: Uint8Array): ZipEntry[] {
  const view = toDataView(bytes);
  const end = findEndRecord(view);
  const count = view.getUint16(end + 10, true);
  if (bytes.length > ZIP_LIMITS.archive) throw new ZipError('archive-too-large');
  if (count > ZIP_LIMITS.entries) throw new ZipError('too-many-files');
  const entries: ZipEntry[] = [];
  let declared = 0;
  let at = view.getUint32(end + 16, true);
  for (let index = 0; index < count; index++) {
    // The bounds come first because DataView throws a RangeError when it reads past the end.
    const isThere = at + DIRECTORY_ENTRY.bytes <= bytes.length;
    if (!isThere || view.getUint32(at, true) !== DIRECTORY_ENTRY.signature) {
      throw new ZipError('broken-directory');
    }
    const nameAt = at + DIRECTORY_ENTRY.bytes;
    const nameEnd = nameAt + view.getUint16(at + 28, true);
    const name = decodeName(bytes.subarray(nameAt, nameEnd));
    // Folder names are checked too, before folders are left out.
    if (!isSafeZipPath(name)) throw new ZipError('unsafe-path');
    if (!name.endsWith('/')) {
      const size = view.getUint32(at + 24, true);
      declared += size;
      if (declared > ZIP_LIMITS.archive) throw new ZipError('archive-too-large');
      entries.push({
        name,
        method: view.getUint16(at + 10, true),
        compressedSize: view.getUint32(at + 20, true),
        size,
        offset: view.getUint32(at + 42, true),
        isLocked: (view.getUint16(at + 8, true) & 1) === 1,
      });
    }
    // A record is 46 bytes plus name, extra field and comment. With a 6-byte name and nothing
    // else, the next one starts 52 bytes later.
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  return entries;
}

/**
 * Number of bytes that each entry has produced. An archive may declare wrong sizes, so only the
 * real output counts towards the limit.
 */
const outputSizes = new WeakMap<ArrayBufferLike, Map<string, number>>();

/** Decompresses an entry in chunks. */
export async function* readZipChunks(
  bytes: Uint8Array,
  entry: ZipEntry,
): AsyncGenerator<Uint8Array> {
  const { name, method, compressedSize, size, offset } = entry;
  if (size > ZIP_LIMITS.entry) throw new ZipError('entry-too-large');
  if (!isSafeZipPath(name)) throw new ZipError('unsafe-path');
  // The key is the underlying buffer, so views of the same buffer share their counts.
  const sizes = outputSizes.get(bytes.buffer) ?? new Map<string, number>();
  outputSizes.set(bytes.buffer, sizes);
  let remaining = ZIP_LIMITS.archive;
  // An entry's own earlier output is skipped, so it can be read again. If another entry has
  // produced 80 MiB, 48 MiB remain.
  for (const [other, count] of sizes) if (other !== name) remaining -= count;

  const view = toDataView(bytes);
  const isThere = offset + LOCAL_HEADER.bytes <= bytes.length;
  if (!isThere || view.getUint32(offset, true) !== LOCAL_HEADER.signature) {
    throw new ZipError('broken-entry');
  }
  // The lengths come from the local header, because its extra field can differ from the one in the
  // directory.
  const begin =
    offset +
    LOCAL_HEADER.bytes +
    view.getUint16(offset + 26, true) +
    view.getUint16(offset + 28, true);
  const data = bytes.subarray(begin, begin + compressedSize);
  if (entry.isLocked) throw new ZipError('locked');
  if (method !== 0 && method !== 8) throw new ZipError('unsupported-compression');
  let length = 0;
  // Method 0 is stored data, which is passed on as one chunk and remains a view into the archive.
  // Method 8 is deflate.
  for await (const chunk of method === 0 ? [data] : inflateChunks(data)) {
    length += chunk.length;
    // The check comes before the yield, so a caller doesn't receive the chunk that exceeds the
    // limit.
    if (length > remaining) throw new ZipError('archive-too-large');
    yield chunk;
  }
  sizes.set(name, length);
}

export async function readZipEntry(bytes: Uint8Array, entry: ZipEntry): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  for await (const chunk of readZipChunks(bytes, entry)) chunks.push(chunk);
  return concatBytes(chunks);
}

/** Returns the text of an entry, or at least its first `minLength` characters. */
export async function readEntryText(
  bytes: Uint8Array,
  entry: ZipEntry,
  minLength = Number.POSITIVE_INFINITY,
): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  for await (const chunk of readZipChunks(bytes, entry)) {
    // Streaming keeps the bytes of a character that is split between two chunks until the rest
    // arrives. The final `decode()` flushes what is left.
    text += decoder.decode(chunk, { stream: true });
    if (text.length >= minLength) return text;
  }
  return text + decoder.decode();
}

/** Returns the file `<name>.json`, or the numbered parts into which a long export is split. */
export function findExportParts(entries: ZipEntry[], name: string): ZipEntry[] {
  // `name` must be in lower case, because findEntryByName lowercases just the entry's name.
  const whole = findEntryByName(entries, `${name}.json`);
  const part = new RegExp(`(?:^|/)${name}[-_]\\d+\\.json$`, 'i');
  // Numeric order puts part 2 before part 10. Sorting works on the filtered copy, so `entries`
  // keeps its order.
  const inOrder = new Intl.Collator('en', { numeric: true }).compare;
  return whole
    ? [whole]
    : entries
        .filter((entry) => part.test(entry.name))
        .sort((one, other) => inOrder(one.name, other.name));
}

/** Returns the file with this name that is closest to the top folder. */
export function findEntryByName(entries: ZipEntry[], name: string): ZipEntry | undefined {
  const found = entries.filter((entry) => entry.name.split('/').pop()?.toLowerCase() === name);
  // The file names have equal length, so a shorter path means a shorter folder part. On a tie the
  // earlier entry wins, and without a match the result is undefined.
  return found.reduce<ZipEntry | undefined>(
    (best, entry) => (best && best.name.length <= entry.name.length ? best : entry),
    undefined,
  );
}
