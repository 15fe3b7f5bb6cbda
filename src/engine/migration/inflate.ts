export async function* readPieces(stream: ReadableStream<Uint8Array>): AsyncGenerator<Uint8Array> {
  const reader = stream.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return;
      yield value;
    }
  } finally {
    // Whoever stops in the middle needs no more of it.
    await reader.cancel().catch(() => {});
  }
}

/** Unpacks raw deflate data piece by piece. */
export const inflatePieces = (data: Uint8Array): AsyncGenerator<Uint8Array> =>
  readPieces(
    new Blob([data as Uint8Array<ArrayBuffer>])
      .stream()
      .pipeThrough(new DecompressionStream('deflate-raw')),
  );
