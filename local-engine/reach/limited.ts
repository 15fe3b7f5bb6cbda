const MB = 1024 * 1024;
/** More than any model or service writes at once. */
export const LONGEST_TEXT = 10 * MB;
/** A file of 25 MB takes a third more as letters. Nobody else is answered while they are read. */
export const LARGEST_FILES = 34 * MB;

interface Limits {
  /** The most bytes of one event, or of the whole answer where it has none. */
  text: number;
  /** How many more there may be for files, which travel as letters without a blank. */
  files?: number;
}

/** Anything but a piece out of the middle of a file. */
const isText = (piece: Buffer): boolean =>
  [' ', '"', '\\', '\n'].some((sign) => piece.includes(sign));

/** Measures an answer while it comes, event by event. */
export class Measure {
  private text = 0;
  private files = 0;
  private before: Buffer = Buffer.alloc(0);

  constructor(
    private readonly most: Limits,
    /** What stands behind each event. */
    private readonly ends: string[],
    private readonly isFile = false,
  ) {}

  isTooMuch(piece: Uint8Array): boolean {
    // The end of an event may come in two pieces.
    const seen = Buffer.concat([this.before, piece]);
    const end = Math.max(-1, ...this.ends.map((one) => seen.lastIndexOf(one)));
    this.before = seen.subarray(-3);
    if (end >= 0) [this.text, this.files] = [seen.length - end, 0];
    else if (this.isFile || !isText(seen)) this.files += piece.length;
    else this.text += piece.length;
    return this.text + Math.max(0, this.files - (this.most.files ?? 0)) > this.most.text;
  }
}

const endsOf = (type: string): string[] => {
  if (type.includes('event-stream')) return ['\n\n', '\r\n\r\n', '\r\r'];
  return type.includes('ndjson') ? ['\n'] : [];
};

/** Breaks off an answer that would fill the memory, and hold up everybody while it is read. `fail` says
 * that it was too much. */
export function limited(answer: Response, { fail, ...most }: Limits & { fail: () => Error }) {
  if (!answer.body) return answer;
  const type = answer.headers.get('content-type') ?? '';
  const measure = new Measure(most, endsOf(type), /^(audio|image|video)\//.test(type));
  const measured = new TransformStream<Uint8Array, Uint8Array>({
    transform(piece, controller) {
      if (measure.isTooMuch(piece)) controller.error(fail());
      else controller.enqueue(piece);
    },
  });
  const { status, statusText, headers } = answer;
  return new Response(answer.body.pipeThrough(measured), { status, statusText, headers });
}
