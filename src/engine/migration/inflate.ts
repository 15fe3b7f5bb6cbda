export async function* readChunks(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = stream.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      yield value;
    }
  } finally {
    // The caller may stop early and then needs no more data.
    await reader.cancel().catch(() => {});
  }
}

/** Decompresses raw deflate data in chunks. */
export const inflateChunks = (data: Uint8Array): AsyncGenerator<Uint8Array> =>
  readChunks(
    new Blob([data as Uint8Array<ArrayBuffer>])
      .stream()
      .pipeThrough(new DecompressionStream('deflate-raw')),
  );
