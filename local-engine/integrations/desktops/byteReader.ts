/** Reads a stream of chunks in the exact lengths that a binary protocol needs. */
export class ByteReader {
  /** Joined only for reading, because a long message can arrive in very many chunks. */
  private chunks: Uint8Array[] = [];
  private length = 0;
  private hasEnded = false;
  private wake = () => {};

  push(chunk: Uint8Array): void {
    this.chunks.push(chunk);
    this.length += chunk.length;
    this.wake();
  }

  end(): void {
    this.hasEnded = true;
    this.wake();
  }

  async read(length: number): Promise<Buffer> {
    while (this.length < length) {
      if (this.hasEnded) throw new Error('The connection has ended.');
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
