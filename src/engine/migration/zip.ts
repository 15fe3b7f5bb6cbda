import { inflatePieces } from './inflate';
import { joinBytes } from './jsonItems';

const MIB = 1024 * 1024;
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

export class ZipError extends Error {
  constructor(readonly code: ZipErrorCode) {
    super(code);
  }
}

export interface ZipEntry {
  name: string;
  method: number;
  compressedSize: number;
  size: number;
  offset: number;
  /** Only its password opens it. */
  isLocked: boolean;
}

/** The first letters of an archive with files, or of an empty one. */
export const isZipBytes = (bytes: Uint8Array): boolean =>
  bytes.length > 4 && bytes[0] === 0x50 && bytes[1] === 0x4b && (bytes[2] === 3 || bytes[2] === 5);

/** Refuses every name that could lead out of the archive. */
export function isSafeZipPath(name: string): boolean {
  if (!name || name.length > 1024) return false;
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what is looked for.
  if (/[\u0000-\u001f\\]|^\/|^[a-z]:/i.test(name)) return false;
  const segments = name.split('/');
  const last = segments.pop();
  return last !== '.' && last !== '..' && !segments.some((one) => ['', '.', '..'].includes(one));
}

const viewOf = (bytes: Uint8Array) =>
  new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
const asText = (bytes: Uint8Array) => new TextDecoder('utf-8', { ignoreBOM: true }).decode(bytes);

export const END = { signature: 0x06054b50, bytes: 22, comment: 65535 };
export const DIRECTORY = { signature: 0x02014b50, bytes: 46 };
export const LOCAL = { signature: 0x04034b50, bytes: 30 };

function findEnd(view: DataView): number {
  const last = view.byteLength - END.bytes;
  for (let at = last; at >= Math.max(0, last - END.comment); at--) {
    if (view.getUint32(at, true) === END.signature) return at;
  }
  throw new ZipError('not-a-zip');
}

/** The files of an archive, in its own order and without its folders. */
export function readZipDirectory(bytes: Uint8Array): ZipEntry[] {
  const view = viewOf(bytes);
  const end = findEnd(view);
  const count = view.getUint16(end + 10, true);
  if (bytes.length > ZIP_LIMITS.archive) throw new ZipError('archive-too-large');
  if (count > ZIP_LIMITS.entries) throw new ZipError('too-many-files');
  const entries: ZipEntry[] = [];
  let declared = 0;
  let at = view.getUint32(end + 16, true);
  for (let index = 0; index < count; index++) {
    const isThere = at + DIRECTORY.bytes <= bytes.length;
    if (!isThere || view.getUint32(at, true) !== DIRECTORY.signature) {
      throw new ZipError('broken-directory');
    }
    const nameAt = at + DIRECTORY.bytes;
    const nameEnd = nameAt + view.getUint16(at + 28, true);
    const name = asText(bytes.subarray(nameAt, nameEnd));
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
    at = nameEnd + view.getUint16(at + 30, true) + view.getUint16(at + 32, true);
  }
  return entries;
}

/** How many bytes each entry of an archive has given. Sizes that an archive declares of itself may
 * be lies, so what really comes out counts. */
const produced = new WeakMap<ArrayBufferLike, Map<string, number>>();

/** What an entry holds, piece by piece. */
export async function* readZipPieces(
  bytes: Uint8Array,
  entry: ZipEntry,
): AsyncGenerator<Uint8Array> {
  const { name, method, compressedSize, size, offset } = entry;
  if (size > ZIP_LIMITS.entry) throw new ZipError('entry-too-large');
  if (!isSafeZipPath(name)) throw new ZipError('unsafe-path');
  const given = produced.get(bytes.buffer) ?? new Map<string, number>();
  produced.set(bytes.buffer, given);
  let room = ZIP_LIMITS.archive;
  for (const [other, count] of given) if (other !== name) room -= count;

  const view = viewOf(bytes);
  const isThere = offset + LOCAL.bytes <= bytes.length;
  if (!isThere || view.getUint32(offset, true) !== LOCAL.signature) {
    throw new ZipError('broken-entry');
  }
  const begin =
    offset + LOCAL.bytes + view.getUint16(offset + 26, true) + view.getUint16(offset + 28, true);
  const data = bytes.subarray(begin, begin + compressedSize);
  if (entry.isLocked) throw new ZipError('locked');
  if (method !== 0 && method !== 8) throw new ZipError('unsupported-compression');
  let length = 0;
  for await (const piece of method === 0 ? [data] : inflatePieces(data)) {
    length += piece.length;
    if (length > room) throw new ZipError('archive-too-large');
    yield piece;
  }
  given.set(name, length);
}

export async function readZipEntry(bytes: Uint8Array, entry: ZipEntry): Promise<Uint8Array> {
  const pieces: Uint8Array[] = [];
  for await (const piece of readZipPieces(bytes, entry)) pieces.push(piece);
  return joinBytes(pieces);
}

/** The text of an entry, or at least its first `least` characters. */
export async function readEntryText(
  bytes: Uint8Array,
  entry: ZipEntry,
  least = Number.POSITIVE_INFINITY,
): Promise<string> {
  const decoder = new TextDecoder();
  let text = '';
  for await (const piece of readZipPieces(bytes, entry)) {
    text += decoder.decode(piece, { stream: true });
    if (text.length >= least) return text;
  }
  return text + decoder.decode();
}

/** The file `<name>.json`, or the numbered parts in which a long export has it. */
export function findParts(entries: ZipEntry[], name: string): ZipEntry[] {
  const whole = findEntryByName(entries, `${name}.json`);
  const part = new RegExp(`(?:^|/)${name}[-_]\\d+\\.json$`, 'i');
  const inOrder = new Intl.Collator('en', { numeric: true }).compare;
  return whole
    ? [whole]
    : entries
        .filter((entry) => part.test(entry.name))
        .sort((one, other) => inOrder(one.name, other.name));
}

/** The file of that name which lies highest, whatever folders the archive has. */
export function findEntryByName(entries: ZipEntry[], name: string): ZipEntry | undefined {
  const found = entries.filter((entry) => entry.name.split('/').pop()?.toLowerCase() === name);
  return found.reduce<ZipEntry | undefined>(
    (best, entry) => (best && best.name.length <= entry.name.length ? best : entry),
    undefined,
  );
}
