import { isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import {
  isZipBytes,
  readZipChunks,
  readZipDirectory,
  type ZipEntry,
  ZipError,
} from '../../src/engine/migration/zip';
import type { Mask } from '../base/createMask';
import { createPacer } from '../base/letOthersPass';
import type { GuestFile } from './guestFileRules';
import { hasSecrets } from './secretFiles';

const [KB, MB] = [1024, 1024 * 1024];
const PART_BYTES = MB;
/** Parts overlap by more than a key needs in Base64, so that one of them holds it whole. */
const OVERLAP_BYTES = 64 * KB;
/** Searching more would take longer than a second. */
const MAX_BYTES = 50 * MB;

interface Part {
  /** With a character for each byte, which is the fastest to search. */
  text: string;
  /** Whether the text begins before this part. */
  isRest: boolean;
}

/** Parts are cut between two characters, or they would no longer seem to be in UTF-8. */
const beginsCharacter = (byte: number): boolean => (byte & 0xc0) !== 0x80;

async function* joinChunks(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Part> {
  let waiting: Uint8Array[] = [];
  let size = 0;
  let isRest = false;
  for await (const chunk of chunks) {
    waiting.push(chunk);
    size += chunk.length;
    if (size < PART_BYTES) continue;
    const part = Buffer.concat(waiting);
    const end = part.findLastIndex(beginsCharacter);
    yield { text: part.subarray(0, end).toString('latin1'), isRest };
    const overlap = part.subarray(-OVERLAP_BYTES);
    waiting = [overlap.subarray(overlap.findIndex(beginsCharacter))];
    size = OVERLAP_BYTES;
    isRest = true;
  }
  yield { text: Buffer.concat(waiting).toString('latin1'), isRest };
}

/** Returns the parts with texts of a file of Excel, Word or LibreOffice, and none of other archives. */
function listDocumentParts(archive: Uint8Array): ZipEntry[] {
  try {
    const entries = readZipDirectory(archive);
    const isDocument = entries.some(({ name }) => /^(\[Content_Types\]|content)\.xml$/.test(name));
    return isDocument ? entries.filter(({ name }) => name.endsWith('.xml')) : [];
  } catch {
    return [];
  }
}

/** Separates cells as CSV does. All other tags are left out, because Word puts some within words. */
const toPlainText = (xml: string): string =>
  xml
    .replace(/(<\/(\w+:)?p>)?<\/(\w+:)?(c|si|table-cell|tc)>/g, '","')
    .replace(/<\/(\w+:)?(p|row|table-row|tr)>/g, '\n')
    .replace(/<[^<>]*>/g, '')
    .trimStart();

async function* readBytes(content: Uint8Array): AsyncGenerator<Uint8Array> {
  const pace = createPacer();
  for (let at = 0; at < content.length; at += PART_BYTES) {
    await pace();
    yield content.subarray(at, at + PART_BYTES);
  }
}

async function* readParts(file: string | Uint8Array): AsyncGenerator<Part> {
  const isPath = typeof file === 'string';
  const beginning = isPath ? await buffer(createReadStream(file, { end: 9 })) : file;
  if (isZipBytes(beginning)) {
    // The unpacker counts what it has read by the memory of the archive, which small buffers share.
    const archive = isPath ? await readFile(file) : new Uint8Array(file);
    const entries = listDocumentParts(archive);
    for (const entry of entries)
      for await (const { text, isRest } of joinChunks(readZipChunks(archive, entry)))
        yield { text: toPlainText(text), isRest };
    if (entries.length > 0) return;
  }
  const chunks = isPath ? createReadStream(file, { highWaterMark: PART_BYTES }) : readBytes(file);
  yield* joinChunks(chunks);
}

/** Returns the content of a small file. A stream would take a buffer of a megabyte for each of them. */
async function openFile(path: string): Promise<string | Uint8Array> {
  const { size } = await stat(path);
  if (size > MAX_BYTES) throw new Error('Files of more than 50 MB are closed to guests.');
  return size > PART_BYTES ? path : readFile(path);
}

/** Returns whether a file, given by its path or content, holds keys or what `hide` would hide. */
export async function isPrivateFile(file: string | Uint8Array, hide?: Mask): Promise<boolean> {
  const source = typeof file === 'string' ? await openFile(file) : file;
  const isHidden = (latin1: string): boolean => {
    if (!hide) return false;
    // Windows often saves a text with two bytes for each letter.
    const letters = latin1.replaceAll('\0', '');
    const bytes = Buffer.from(letters, 'latin1');
    const text = isUtf8(bytes) ? bytes.toString() : letters;
    return hide(text) !== text;
  };
  try {
    for await (const { text, isRest } of readParts(source))
      if (hasSecrets(text, isRest) || isHidden(text)) return true;
    return false;
  } catch (error) {
    // A program may unpack what is damaged or too large here.
    if (error instanceof ZipError) return true;
    throw error;
  }
}

/**
 * Returns whether a file on the owner's computer holds keys. The whole file counts, because a program can
 * return only a part of it.
 */
export async function holdsSecrets({ path, isFolder, isNew }: GuestFile): Promise<boolean> {
  const stats = isFolder || isNew ? null : await stat(path).catch(() => null);
  return stats?.isFile() === true && isPrivateFile(path);
}
