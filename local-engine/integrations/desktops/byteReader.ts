/** Reads a stream of chunks in the exact lengths that a binary protocol needs. */
export class ByteReader {
  private bytes = Buffer.alloc(0);
  private hasEnded = false;
  private wake = () => {};

  push(chunk: Uint8Array): void {
    this.bytes = Buffer.concat([this.bytes, chunk]);
    this.wake();
  }

  end(): void {
    this.hasEnded = true;
    this.wake();
  }

  async read(length: number): Promise<Buffer> {
    while (this.bytes.length < length) {
      if (this.hasEnded) throw new Error('The connection has ended.');
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    const part = this.bytes.subarray(0, length);
    this.bytes = this.bytes.subarray(length);
    return part;
  }

  readBuffered(): Buffer {
    const rest = this.bytes;
    this.bytes = Buffer.alloc(0);
    return rest;
  }
}
