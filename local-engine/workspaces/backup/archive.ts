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
import { ApiError } from '../../base/http/apiError';

/**
 * Layout of an archive: magic bytes, key salt, nonce, key hash, the gzipped entries encrypted
 * with AES-256-GCM, authentication tag.
 */
const magicBytes = Buffer.from('TOLVABK1');
const [saltSize, nonceSize, keyHashSize, tagSize] = [16, 12, 32, 16];
const headerSize = magicBytes.length + saltSize + nonceSize + keyHashSize;
const maxLineLength = 1000;
const MB = 1024 * 1024;
/**
 * How much an archive may hold. Texts shrink to about a tenth, and the fixed part is enough for
 * the largest files even if they hold nothing but zeros.
 */
const maxUnpackedSize = (packedSize: number): number => 100 * packedSize + 512 * MB;
/** Even an empty file takes some space on the disk. */
const DISK_BLOCK = 4096;
const entryNames = /^(?:workspace\.db|key|files\/[\w-]{1,64})$/;

const notABackup = () => new ApiError(400, 'not_a_backup', 'This file is not a Tolva backup.');
export const damagedBackup = () =>
  new ApiError(400, 'damaged_backup', 'This backup is damaged. Nothing was changed.');
const wrongPassword = () =>
  new ApiError(403, 'wrong_password', 'The password does not open this backup.');

const scryptAsync = promisify<string, Buffer, number, object, Buffer>(scrypt);
const deriveKey = (password: string, salt: Buffer): Promise<Buffer> =>
  scryptAsync(password, salt, 32, { N: 2 ** 15, maxmem: 64 * 1024 * 1024 });
const hashKey = (key: Buffer): Buffer => createHash('sha256').update('proof').update(key).digest();

export interface ArchiveEntry {
  name: string;
  path: string;
}

/** Writes each entry as a line of JSON with its name and size, followed by its content. */
async function* packEntries(entries: ArchiveEntry[]): AsyncGenerator<Buffer> {
  for (const { name, path } of entries) {
    const { size } = await stat(path);
    yield Buffer.from(`${JSON.stringify({ name, size })}\n`);
    if (size > 0) yield* createReadStream(path, { end: size - 1 });
  }
}

export const writeArchive = (path: string, password: string, entries: ArchiveEntry[]) =>
  writeEncrypted(path, password, packEntries(entries));

/** Compresses and encrypts the content of an archive. */
export async function writeEncrypted(
  path: string,
  password: string,
  content: Iterable<Buffer> | AsyncIterable<Buffer>,
): Promise<void> {
  const [salt, nonce] = [randomBytes(saltSize), randomBytes(nonceSize)];
  const key = await deriveKey(password, salt);
  const cipher = createCipheriv('aes-256-gcm', key, nonce);
  const file = createWriteStream(path, { mode: 0o600 });
  file.write(Buffer.concat([magicBytes, salt, nonce, hashKey(key)]));
  const encrypt = async function* (chunks: AsyncIterable<Buffer>) {
    for await (const chunk of chunks) yield cipher.update(chunk);
    yield Buffer.concat([cipher.final(), cipher.getAuthTag()]);
  };
  await pipeline(Readable.from(content), createGzip({ level: 3 }), encrypt, file);
}

/** Writes the entries into a folder while the stream arrives, up to `room` bytes. */
async function unpackEntries(
  chunks: AsyncIterable<Buffer>,
  folder: string,
  room: number,
): Promise<void> {
  let roomLeft = room;
  let buffered: Buffer = Buffer.alloc(0);
  let bytesLeft = 0;
  let file: Awaited<ReturnType<typeof open>> | undefined;
  try {
    for await (const chunk of chunks) {
      buffered = buffered.length > 0 ? Buffer.concat([buffered, chunk]) : chunk;
      while (buffered.length > 0) {
        if (bytesLeft === 0) {
          const end = buffered.indexOf(10);
          if (end < 0 && buffered.length < maxLineLength) break;
          const { name, size } = JSON.parse(buffered.subarray(0, end).toString('utf8'));
          const isSize = Number.isSafeInteger(size) && size >= 0 && size <= roomLeft;
          if (!isSize || !entryNames.test(name)) throw damagedBackup();
          roomLeft -= size + DISK_BLOCK;
          await file?.close();
          const path = join(folder, name);
          await mkdir(dirname(path), { recursive: true, mode: 0o700 });
          file = await open(path, 'wx', 0o600);
          bytesLeft = size;
          buffered = buffered.subarray(end + 1);
        } else {
          const part = buffered.subarray(0, bytesLeft);
          await file?.writeFile(part);
          bytesLeft -= part.length;
          buffered = buffered.subarray(part.length);
        }
      }
    }
  } finally {
    await file?.close();
  }
  if (bytesLeft > 0 || buffered.length > 0) throw damagedBackup();
}

/** Checks only the magic bytes: the password and the content are not needed for it. */
export async function requireArchive(path: string): Promise<void> {
  const file = await open(path);
  const found = Buffer.alloc(magicBytes.length);
  try {
    await file.read(found, 0, magicBytes.length, 0);
  } finally {
    await file.close();
  }
  if (!found.equals(magicBytes)) throw notABackup();
}

/**
 * Decrypts an archive into an empty folder. The files may only be used after this function has
 * resolved, because the authentication tag is checked last.
 */
export async function readArchive(
  path: string,
  password: string,
  folder: string,
  signal?: AbortSignal,
): Promise<void> {
  const { size } = await stat(path);
  if (size < headerSize + tagSize) throw notABackup();
  const file = await open(path);
  const header = Buffer.alloc(headerSize);
  const tag = Buffer.alloc(tagSize);
  try {
    await file.read(header, 0, headerSize, 0);
    await file.read(tag, 0, tagSize, size - tagSize);
  } finally {
    await file.close();
  }
  const salt = header.subarray(magicBytes.length, magicBytes.length + saltSize);
  const nonce = header.subarray(magicBytes.length + saltSize, headerSize - keyHashSize);
  const key = await deriveKey(password, salt);
  if (!timingSafeEqual(hashKey(key), header.subarray(headerSize - keyHashSize)))
    throw wrongPassword();

  const decipher = createDecipheriv('aes-256-gcm', key, nonce);
  decipher.setAuthTag(tag);
  const encrypted = createReadStream(path, { start: headerSize, end: size - tagSize - 1 });
  try {
    const unpack = (chunks: AsyncIterable<Buffer>) =>
      unpackEntries(chunks, folder, maxUnpackedSize(size));
    await pipeline(encrypted, decipher, createGunzip(), unpack, { signal });
  } catch {
    throw damagedBackup();
  }
}
