import { createReadStream, createWriteStream, existsSync, linkSync, mkdirSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from '../../base/http/refusal';
import { isOwnId } from '../../base/ids';

/** File contents by the ids that the engine gives them; no name from outside reaches the disk. */
export class FileStore {
  constructor(private readonly folder: string) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  /** Stores the whole content, safe on the disk, or nothing. Gives its size. */
  write(id: string, content: AsyncIterable<Uint8Array> | Uint8Array, max: number) {
    return this.writeTo(this.pathOf(id), content, max);
  }

  async writeTo(path: string, content: AsyncIterable<Uint8Array> | Uint8Array, max: number) {
    const draft = `${path}.part`;
    const bytes = { count: 0 };
    try {
      await pipeline(upTo(max, content, bytes), createWriteStream(draft, { mode: 0o600 }));
      const file = await open(draft, 'r+');
      await file.sync();
      await file.close();
      await rename(draft, path);
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
    return bytes.count;
  }

  /** Undefined when the file is gone from the disk. */
  read(id: string): ReadableStream<Uint8Array> | undefined {
    if (!existsSync(this.pathOf(id))) return undefined;
    return Readable.toWeb(createReadStream(this.pathOf(id))) as ReadableStream<Uint8Array>;
  }

  /** Takes in a file that lies elsewhere, unless its content is here already. */
  async adopt(id: string, path: string): Promise<void> {
    if (!existsSync(this.pathOf(id)))
      await this.write(id, createReadStream(path), Number.MAX_VALUE);
  }

  /** Gives a content a second id, which outlives the first. Nobody writes into a content that is there. */
  share(id: string, newId: string): void {
    linkSync(this.pathOf(id), this.pathOf(newId));
  }

  async remove(id: string): Promise<void> {
    await rm(this.pathOf(id), { force: true });
  }

  pathOf(id: string): string {
    if (!isOwnId(id)) throw new Refusal(400, 'bad_file_id', 'No file of Tolva has such a name.');
    return join(this.folder, id);
  }
}

/** How much of a refused file is still taken in: a browser that may not finish sending reports a lost
 * connection instead of the answer. */
const DRAINED = 128 * 1024 * 1024;

async function* upTo(
  max: number,
  content: AsyncIterable<Uint8Array> | Uint8Array,
  bytes: { count: number },
) {
  for await (const piece of content instanceof Uint8Array ? [content] : content) {
    bytes.count += piece.length;
    if (bytes.count <= max) yield piece;
    else if (bytes.count > max + DRAINED) break;
  }
  if (bytes.count > max) throw tooLarge(max);
}

const tooLarge = (max: number): Refusal =>
  new Refusal(
    413,
    'file_too_large',
    `This file is too large: at most ${Math.floor(max / 1024 / 1024)} MB fit.`,
  );
