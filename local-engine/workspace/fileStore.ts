import { createReadStream, createWriteStream, existsSync, mkdirSync } from 'node:fs';
import { open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable, Transform } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { Refusal } from '../http/refusal';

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
    let bytes = 0;
    const count = new Transform({
      transform(piece: Uint8Array, _, next) {
        bytes += piece.length;
        next(bytes > max ? tooLarge(max) : null, piece);
      },
    });
    try {
      const source = content instanceof Uint8Array ? Readable.from([content]) : content;
      await pipeline(source, count, createWriteStream(draft, { mode: 0o600 }));
      const file = await open(draft, 'r+');
      await file.sync();
      await file.close();
      await rename(draft, path);
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
    return bytes;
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

  async remove(id: string): Promise<void> {
    await rm(this.pathOf(id), { force: true });
  }

  pathOf(id: string): string {
    return join(this.folder, id);
  }
}

const tooLarge = (max: number): Refusal =>
  new Refusal(413, 'too_large', `This file is too large: at most ${max / 1024 / 1024} MB fit.`);
