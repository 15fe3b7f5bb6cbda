const MB = 1024 * 1024;
/** Larger than any text that a model or service sends in one piece. */
export const MAX_TEXT_BYTES = 10 * MB;
/** A file of 25 MB grows by a third in base64. Parsing such a response blocks the event loop. */
export const MAX_FILE_BYTES = 34 * MB;
/** Parsing JSON with as many names and values takes about 100 ms. Few services send a tenth. */
export const MAX_JSON_VALUES = 250_000;

interface SizeLimits {
  /** Maximum size of one event, or of the whole response if it is not an event stream. */
  text: number;
  /** Additional bytes for files in base64, which contains no spaces, quotes or line breaks. */
  files?: number;
  /** Maximum number of names and values in the JSON of one event, or of the whole response. */
  values?: number;
}

/** Base64 file data contains none of these characters. */
const looksLikeText = (piece: Buffer): boolean =>
  [' ', '"', '\\', '\n'].some((sign) => piece.includes(sign));

const [QUOTE, BACKSLASH, COMMA, COLON] = [0x22, 0x5c, 0x2c, 0x3a];

/** Counts the commas and colons outside the strings of JSON that arrives in pieces. */
class ValueCounter {
  count = 0;
  private isInString = false;
  private isEscaped = false;

  add(piece: Uint8Array): void {
    for (let at = 0; at < piece.length; at++) {
      const byte = piece[at];
      if (this.isEscaped) this.isEscaped = false;
      else if (byte === QUOTE) this.isInString = !this.isInString;
      else if (this.isInString) this.isEscaped = byte === BACKSLASH;
      else if (byte === COMMA || byte === COLON) this.count += 1;
    }
  }
}

/** Counts the bytes of a response as they arrive, and starts again with each event. */
export class SizeMeter {
  private text = 0;
  private files = 0;
  private values = new ValueCounter();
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
    if (this.limits.values !== undefined) {
      if (end >= 0) this.values = new ValueCounter();
      this.values.add(end >= 0 ? seen.subarray(end) : piece);
      if (this.values.count > this.limits.values) return true;
    }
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
