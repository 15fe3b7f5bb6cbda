/*
 * Writes files into one encrypted archive and unpacks it again. On the way out the entries are
 * packed with gzip first and then encrypted, as encrypted bytes no longer shrink; reading reverses
 * this order. The head stays unencrypted, because salt and nonce are needed before anything can be
 * decrypted. The writer and the reader share the sizes and the order of the head, so a change to
 * one side must be made on the other, and archives written earlier would no longer open.
 */
import {
  createCipheriv,
  createDecipheriv,
  createHash,
  randomBytes,
  scrypt,
  timingSafeEqual,
} from 'node:crypto';
import { createReadStream, createWriteStream } from 'node:fs';
import { mkdir, open, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { createGunzip, createGzip } from 'node:zlib';
import { Refusal } from '../../base/http/refusal';

/**
 * An archive is one file that only its password opens: a mark, what the key is made with, a proof
 * of the key, and the entries, packed and sealed, with the seal's tag at the end.
 */
const mark = Buffer.from('TOLVABK1');
const [saltSize, nonceSize, proofSize, tagSize] = [16, 12, 32, 16];
/**
 * The head takes 8 + 16 + 12 + 32 = 68 bytes. With the tag of 16 bytes, a file of fewer than 84
 * bytes cannot be an archive.
 */
const headSize = mark.length + saltSize + nonceSize + proofSize;
const longestLine = 1000;
/**
 * Names come from the archive and become paths. Neither a dot nor a slash can follow "files/", so
 * no entry can lead out of the folder.
 */
const entryNames = /^(?:workspace\.db|key|files\/[\w-]{1,64})$/;

const foreign = () => new Refusal(400, 'not_a_backup', 'This file is not a Tolva backup.');
export const damagedBackup = () =>
  new Refusal(400, 'damaged_backup', 'This backup is damaged. Nothing was changed.');
const wrongPassword = () =>
  new Refusal(403, 'wrong_password', 'The password does not open this backup.');

const stretch = promisify<string, Buffer, number, object, Buffer>(scrypt);
/**
 * With the default block size of 8, scrypt needs 128 × 32768 × 8 bytes, which is 32 MiB and a
 * little more. That exceeds the default limit of Node, hence maxmem. The cost is not stored in the
 * head, so another value of N would make existing archives unreadable.
 */
const makeKey = (password: string, salt: Buffer): Promise<Buffer> =>
  stretch(password, salt, 32, { N: 2 ** 15, maxmem: 64 * 1024 * 1024 });
/**
 * Lets a reader tell a wrong password from damaged content before it decrypts anything, without
 * storing the key.
 */
const proofOf = (key: Buffer): Buffer => createHash('sha256').update('proof').update(key).digest();

export interface Entry {
  name: string;
  path: string;
}

/** Each entry is a line of JSON that says how many bytes of it follow. */
async function* packEntries(entries: Entry[]): AsyncGenerator<Buffer> {
  for (const { name, path } of entries) {
    // The size is promised before the content follows, and the end of a stream is inclusive: 5
    // bytes are read as 0 to 4. What is appended to a file meanwhile stays out. An empty file has
    // no valid end and is skipped.
    const { size } = await stat(path);
    yield Buffer.from(`${JSON.stringify({ name, size })}\n`);
    if (size > 0) yield* createReadStream(path, { end: size - 1 });
  }
}

export async function writeArchive(path: string, password: string, entries: Entry[]) {
  const [salt, nonce] = [randomBytes(saltSize), randomBytes(nonceSize)];
  const key = await makeKey(password, salt);
  const cipher = createCipheriv('aes-256-gcm', key, nonce);
  const file = createWriteStream(path, { mode: 0o600 });
  file.write(Buffer.concat([mark, salt, nonce, proofOf(key)]));
  const seal = async function* (pieces: AsyncIterable<Buffer>) {
    for await (const piece of pieces) yield cipher.update(piece);
    // The tag exists only after final() has run, so it becomes the last 16 bytes of the file.
    yield Buffer.concat([cipher.final(), cipher.getAuthTag()]);
  };
  await pipeline(Readable.from(packEntries(entries)), createGzip({ level: 3 }), seal, file);
}

/** Lays the entries into a folder as they come. */
async function unpackEntries(pieces: AsyncIterable<Buffer>, folder: string): Promise<void> {
  // Pieces end anywhere, even within a line. What is not used yet waits in rest, and left counts
  // the bytes that the current entry still lacks; at 0 a new line begins.
  let rest: Buffer = Buffer.alloc(0);
  let left = 0;
  let file: Awaited<ReturnType<typeof open>> | undefined;
  try {
    for await (const piece of pieces) {
      rest = rest.length > 0 ? Buffer.concat([rest, piece]) : piece;
      while (rest.length > 0) {
        if (left === 0) {
          const end = rest.indexOf(10);
          // An unfinished line waits for the next piece, but only below 1000 bytes, so data
          // without a line break cannot pile up.
          if (end < 0 && rest.length < longestLine) break;
          const { name, size } = JSON.parse(rest.subarray(0, end).toString('utf8'));
          if (!entryNames.test(name)) throw damagedBackup();
          await file?.close();
          const path = join(folder, name);
          await mkdir(dirname(path), { recursive: true, mode: 0o700 });
          // The flag wx refuses a file that exists, so an archive that names an entry twice fails
          // here.
          file = await open(path, 'wx', 0o600);
          left = size;
          rest = rest.subarray(end + 1);
        } else {
          // With 10 bytes left and 25 at hand, 10 are written and 15 begin the next line. With 4
          // at hand, all are written and 6 remain due. Each write goes on where the last one
          // ended.
          const part = rest.subarray(0, left);
          await file?.writeFile(part);
          left -= part.length;
          rest = rest.subarray(part.length);
        }
      }
    }
  } finally {
    await file?.close();
  }
  if (left > 0 || rest.length > 0) throw damagedBackup();
}

/** Refuses a file that is no archive, whatever its name. */
export async function needArchive(path: string): Promise<void> {
  const file = await open(path);
  // A file shorter than the mark leaves zeros at the end, which never equal it.
  const found = Buffer.alloc(mark.length);
  try {
    await file.read(found, 0, mark.length, 0);
  } finally {
    await file.close();
  }
  if (!found.equals(mark)) throw foreign();
}

/** Opens an archive into an empty folder. What arrives there counts only once this has ended. */
export async function readArchive(path: string, password: string, folder: string): Promise<void> {
  const { size } = await stat(path);
  if (size < headSize + tagSize) throw foreign();
  const file = await open(path);
  const head = Buffer.alloc(headSize);
  const tag = Buffer.alloc(tagSize);
  try {
    await file.read(head, 0, headSize, 0);
    await file.read(tag, 0, tagSize, size - tagSize);
  } finally {
    await file.close();
  }
  const salt = head.subarray(mark.length, mark.length + saltSize);
  const nonce = head.subarray(mark.length + saltSize, headSize - proofSize);
  const key = await makeKey(password, salt);
  if (!timingSafeEqual(proofOf(key), head.subarray(headSize - proofSize))) throw wrongPassword();

  const decipher = createDecipheriv('aes-256-gcm', key, nonce);
  decipher.setAuthTag(tag);
  // Both ends are inclusive. In a file of 1000 bytes the encrypted part is 68 to 983, and the tag
  // is 984 to 999.
  const sealed = createReadStream(path, { start: headSize, end: size - tagSize - 1 });
  try {
    // The tag is checked only at the very end, after entries have already been written. The caller
    // must discard the folder if this throws.
    await pipeline(sealed, decipher, createGunzip(), (pieces) => unpackEntries(pieces, folder));
  } catch {
    throw damagedBackup();
  }
}
