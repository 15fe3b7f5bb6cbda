/** Bytes that come in pieces, read in the lengths that a protocol counts in. */
export class ByteReader {
  private bytes = Buffer.alloc(0);
  private isOver = false;
  private wake = () => {};

  push(piece: Uint8Array): void {
    this.bytes = Buffer.concat([this.bytes, piece]);
    this.wake();
  }

  /** Nothing more will come. */
  end(): void {
    this.isOver = true;
    this.wake();
  }

  async read(length: number): Promise<Buffer> {
    while (this.bytes.length < length) {
      if (this.isOver) throw new Error('The connection has ended.');
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    const part = this.bytes.subarray(0, length);
    this.bytes = this.bytes.subarray(length);
    return part;
  }

  /** What has come and was not read yet. */
  takeRest(): Buffer {
    const rest = this.bytes;
    this.bytes = Buffer.alloc(0);
    return rest;
  }
}
