interface Source {
  pause(): void;
  resume(): void;
}

/**
 * Reads a stream of chunks in the exact lengths that a binary protocol needs. Its source is paused
 * while nobody waits for more, so that unread data does not fill the memory.
 */
export class ByteReader {
  /** Joined only for reading, because a long message can arrive in very many chunks. */
  private chunks: Uint8Array[] = [];
  private length = 0;
  private hasEnded = false;
  private wake = () => {};
  private wantedLength = 0;

  constructor(private readonly source?: Source) {}

  push(chunk: Uint8Array): void {
    if (this.hasEnded) return;
    this.chunks.push(chunk);
    this.length += chunk.length;
    if (this.length >= this.wantedLength) this.source?.pause();
    this.wake();
  }

  /** Ignores whatever the source still sends. */
  end(): void {
    this.hasEnded = true;
    this.source?.resume();
    this.wake();
  }

  async read(length: number): Promise<Buffer> {
    while (this.length < length) {
      if (this.hasEnded) throw new Error('The connection has ended.');
      this.wantedLength = length;
      this.source?.resume();
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    const bytes = this.readBuffered();
    this.chunks = [bytes.subarray(length)];
    this.length = bytes.length - length;
    return bytes.subarray(0, length);
  }

  readBuffered(): Buffer {
    const [first] = this.chunks;
    const isJoined = this.chunks.length === 1 && Buffer.isBuffer(first);
    const bytes = isJoined ? first : Buffer.concat(this.chunks);
    this.chunks = [];
    this.length = 0;
    return bytes;
  }
}
