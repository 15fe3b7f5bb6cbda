const MB = 1024 * 1024;
/** Larger than any text that a model or service sends in one piece. */
export const MAX_TEXT_BYTES = 10 * MB;
/** A file of 25 MB grows by a third in base64. Parsing such a response blocks the event loop. */
export const MAX_FILE_BYTES = 34 * MB;

interface SizeLimits {
  /** Maximum size of one event, or of the whole response if it is not an event stream. */
  text: number;
  /** Additional bytes for files in base64, which contains no spaces, quotes or line breaks. */
  files?: number;
}

/** Base64 file data contains none of these characters. */
const looksLikeText = (piece: Buffer): boolean =>
  [' ', '"', '\\', '\n'].some((sign) => piece.includes(sign));

/** Counts the bytes of a response as they arrive, and starts again with each event. */
export class SizeMeter {
  private text = 0;
  private files = 0;
  private previousBytes: Buffer = Buffer.alloc(0);

  constructor(
    private readonly limits: SizeLimits,
    /** Byte sequences that end an event. Empty for a response without events. */
    private readonly delimiters: string[],
    private readonly isFile = false,
  ) {}

  isOverLimit(piece: Uint8Array): boolean {
    // A delimiter may be split across two chunks.
    const seen = Buffer.concat([this.previousBytes, piece]);
    const end = Math.max(-1, ...this.delimiters.map((one) => seen.lastIndexOf(one)));
    this.previousBytes = seen.subarray(-3);
    if (end >= 0) [this.text, this.files] = [seen.length - end, 0];
    else if (this.isFile || !looksLikeText(seen)) this.files += piece.length;
    else this.text += piece.length;
    return this.text + Math.max(0, this.files - (this.limits.files ?? 0)) > this.limits.text;
  }
}

const eventDelimitersOf = (type: string): string[] => {
  if (type.includes('event-stream')) return ['\n\n', '\r\n\r\n', '\r\r'];
  return type.includes('ndjson') ? ['\n'] : [];
};

/**
 * Aborts a response that exceeds the limits: it would fill the memory, and parsing it would block
 * the event loop. `fail` creates the error.
 */
export function limitResponse(
  response: Response,
  { fail, ...limits }: SizeLimits & { fail: () => Error },
) {
  if (!response.body) return response;
  const type = response.headers.get('content-type') ?? '';
  const meter = new SizeMeter(limits, eventDelimitersOf(type), /^(audio|image|video)\//.test(type));
  const measured = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      if (meter.isOverLimit(piece)) controller.error(fail());
      else controller.enqueue(piece);
    },
  });
  const { status, statusText, headers } = response;
  return new Response(response.body.pipeThrough(measured), { status, statusText, headers });
}
