import { wellFormedJson } from '../wellFormedJson';

const [QUOTE, BACKSLASH, COLON, COMMA] = [0x22, 0x5c, 0x3a, 0x2c];
const [OBJECT, OBJECT_END, LIST, LIST_END] = [0x7b, 0x7d, 0x5b, 0x5d];
const longestName = 64;

/** Reads JSON that is too long to be held at once: the objects of the named lists come out one by
 * one, and what is left has their numbers in their places. The name of a list that is the whole text
 * is empty. */
export class ItemCutter {
  private readonly rest: Uint8Array[] = [];
  private item: Uint8Array[] = [];
  private count = 0;
  /** How deep the reader is inside the present item; 0 between items. */
  private depth = 0;
  /** Of the lists and objects around: whether their objects are taken out. */
  private readonly around: boolean[] = [];
  private isInText = false;
  private isEscaped = false;
  private text = '';
  private name = '';

  constructor(private readonly lists: readonly string[]) {}

  /** Gives the items that end in this piece. */
  write(piece: Uint8Array): Uint8Array[] {
    const items: Uint8Array[] = [];
    let from = 0;
    for (let at = 0; at < piece.length; at++) {
      // Most of an item is the inside of its texts.
      if (this.isInText && !this.isEscaped && this.depth > 0) {
        while (at < piece.length && piece[at] !== QUOTE && piece[at] !== BACKSLASH) at++;
        if (at === piece.length) break;
      }
      const byte = piece[at] as number;
      if (this.isInText) this.readText(byte);
      else if (byte === QUOTE) [this.isInText, this.text] = [true, ''];
      else if (this.depth > 0) {
        if (byte === OBJECT || byte === LIST) this.depth += 1;
        else if ((byte === OBJECT_END || byte === LIST_END) && --this.depth === 0) {
          this.item.push(piece.subarray(from, at + 1));
          items.push(joinBytes(this.item));
          this.item = [];
          from = at + 1;
        }
      } else if (byte === OBJECT && this.around.at(-1)) {
        this.rest.push(piece.slice(from, at), new TextEncoder().encode(String(this.count++)));
        this.depth = 1;
        from = at;
      } else this.readAround(byte);
    }
    if (this.depth > 0) this.item.push(piece.subarray(from));
    else this.rest.push(piece.slice(from));
    return items;
  }

  end(): unknown {
    return parseItem(joinBytes([...this.rest, ...this.item]));
  }

  private readText(byte: number): void {
    if (this.isEscaped) this.isEscaped = false;
    else if (byte === BACKSLASH) this.isEscaped = true;
    else if (byte === QUOTE) this.isInText = false;
    else if (this.depth === 0 && this.text.length < longestName) {
      this.text += String.fromCharCode(byte);
    }
  }

  private readAround(byte: number): void {
    if (byte === COLON) this.name = this.text;
    else if (byte === COMMA) this.name = '';
    else if (byte === OBJECT_END || byte === LIST_END) this.around.pop();
    else if (byte === OBJECT || byte === LIST) {
      const isNamed = this.name !== '' || this.around.length === 0;
      this.around.push(byte === LIST && isNamed && this.lists.includes(this.name));
      this.name = '';
    }
  }
}

export function joinBytes(pieces: Uint8Array[]): Uint8Array {
  const [only] = pieces;
  if (only && pieces.length === 1) return only;
  const whole = new Uint8Array(pieces.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

export const parseItem = (bytes: Uint8Array): unknown =>
  JSON.parse(wellFormedJson(new TextDecoder().decode(bytes)));

/** The objects of a list in a JSON text, each read when it is asked for. Other text than JSON fails
 * at the latest after its last item. */
export async function* readItems(
  pieces: AsyncIterable<Uint8Array>,
  ...lists: string[]
): AsyncGenerator<unknown> {
  const cutter = new ItemCutter(lists);
  for await (const piece of pieces) {
    for (const item of cutter.write(piece)) yield parseItem(item);
  }
  cutter.end();
}
