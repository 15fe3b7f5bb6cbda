import { createReadStream, createWriteStream, existsSync, linkSync, mkdirSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { ApiError } from '../../base/http/apiError';
import { isValidId } from '../../base/ids';

/**
 * Stores file contents under ids of the engine. A name that comes from outside never becomes a
 * path.
 */
export class FileStore {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Stores the whole content, flushed to the disk, or nothing. Returns its size in bytes. */
  write(id: string, content: AsyncIterable<Uint8Array> | Uint8Array, max: number) {
    return this.writeTo(this.pathOf(id), content, max);
  }

  async writeTo(path: string, content: AsyncIterable<Uint8Array> | Uint8Array, max: number) {
    const temporaryPath = `${path}.part`;
    const bytes = { count: 0 };
    try {
      await pipeline(
        limitBytes(max, content, bytes),
        createWriteStream(temporaryPath, { mode: 0o600 }),
      );
      const file = await open(temporaryPath, 'r+');
      await file.sync();
      await file.close();
      await rename(temporaryPath, path);
    } catch (error) {
      await rm(temporaryPath, { force: true });
      throw error;
    }
    return bytes.count;
  }

  read(id: string): ReadableStream<Uint8Array> | undefined {
    if (!existsSync(this.pathOf(id))) return undefined;
    return Readable.toWeb(createReadStream(this.pathOf(id))) as ReadableStream<Uint8Array>;
  }

  /** Copies a file from elsewhere into the store, unless its content is stored already. */
  async importFile(id: string, path: string): Promise<void> {
    if (!existsSync(this.pathOf(id)))
      await this.write(id, createReadStream(path), Number.MAX_VALUE);
  }

  /**
   * Stores the same content under a second id as a hard link, so that it remains when the first
   * id is removed. Stored contents never change.
   */
  link(id: string, newId: string): void {
    linkSync(this.pathOf(id), this.pathOf(newId));
  }

  /**
   * Windows deletes no file that is open, such as tables that a query is reading. What remains is
   * deleted at the next start.
   */
  async remove(id: string): Promise<void> {
    // Node.js ignores `maxRetries` unless `recursive` is set.
    const options = { recursive: true, force: true, maxRetries: 5 };
    await rm(this.pathOf(id), options).catch(console.error);
  }

  pathOf(id: string): string {
    if (!isValidId(id))
      throw new ApiError(400, 'bad_file_id', 'Tolva has no files with names like this.');
    return join(this.folder, id);
  }
}

/**
 * How much of a refused file is still read: a browser that cannot finish sending reports a lost
 * connection instead of the error.
 */
const MAX_DISCARDED_BYTES = 128 * 1024 * 1024;

async function* limitBytes(
  max: number,
  content: AsyncIterable<Uint8Array> | Uint8Array,
  bytes: { count: number },
) {
  for await (const chunk of content instanceof Uint8Array ? [content] : content) {
    bytes.count += chunk.length;
    if (bytes.count <= max) yield chunk;
    else if (bytes.count > max + MAX_DISCARDED_BYTES) break;
  }
  if (bytes.count > max) throw tooLarge(max);
}

const tooLarge = (max: number): ApiError =>
  new ApiError(
    413,
    'file_too_large',
    `This file is too large: the limit is ${Math.floor(max / 1024 / 1024)} MB.`,
  );
