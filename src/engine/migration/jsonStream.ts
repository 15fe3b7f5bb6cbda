import { wellFormedJson } from '../wellFormedJson';

const [QUOTE, BACKSLASH, COLON, COMMA] = [0x22, 0x5c, 0x3a, 0x2c];
const [OBJECT, OBJECT_END, LIST, LIST_END] = [0x7b, 0x7d, 0x5b, 0x5d];
const MAX_NAME_LENGTH = 64;

/**
 * The unparsed JSON of an object, in the pieces in which it arrived. Joining those of a large chat
 * would block the engine.
 */
export interface JsonItem {
  pieces: Uint8Array[];
  /** In bytes. */
  length: number;
}

const countBytes = (pieces: Uint8Array[]): number =>
  pieces.reduce((sum, { length }) => sum + length, 0);

export const createItem = (pieces: Uint8Array[]): JsonItem => ({
  pieces,
  length: countBytes(pieces),
});

/**
 * Parses JSON that is too large for memory. It returns the objects of the named lists one by one.
 * In the remaining document, each object is replaced by its number. A list at the top level has
 * an empty name.
 */
export class JsonItemParser {
  /** The name of the list that contained each item, by the number of the item. */
  readonly listNames: string[] = [];
  private readonly rest: Uint8Array[] = [];
  private item: Uint8Array[] = [];
  /** Nesting depth inside the current item; 0 between items. */
  private depth = 0;
  /** For each enclosing list or object: its name if its objects are returned as items. */
  private readonly enclosing: (string | undefined)[] = [];
  private isInString = false;
  private isEscaped = false;
  private text = '';
  private name = '';

  constructor(private readonly lists: readonly string[]) {}

  /** Returns the items that end in this chunk. */
  write(chunk: Uint8Array): JsonItem[] {
    const items: JsonItem[] = [];
    let from = 0;
    for (let at = 0; at < chunk.length; at++) {
      // Skips the contents of strings quickly, because they make up most of an item.
      if (this.isInString && !this.isEscaped && this.depth > 0) {
        while (at < chunk.length && chunk[at] !== QUOTE && chunk[at] !== BACKSLASH) at++;
        if (at === chunk.length) break;
      }
      const byte = chunk[at] as number;
      if (this.isInString) this.readString(byte);
      else if (byte === QUOTE) [this.isInString, this.text] = [true, ''];
      else if (this.depth > 0) {
        if (byte === OBJECT || byte === LIST) this.depth += 1;
        else if ((byte === OBJECT_END || byte === LIST_END) && --this.depth === 0) {
          this.item.push(chunk.subarray(from, at + 1));
          items.push(createItem(this.item));
          this.item = [];
          from = at + 1;
        }
      } else if (byte === OBJECT && this.enclosing.at(-1) !== undefined) {
        const number = this.listNames.push(this.enclosing.at(-1) ?? '') - 1;
        this.rest.push(chunk.slice(from, at), new TextEncoder().encode(String(number)));
        this.depth = 1;
        from = at;
      } else this.readBetweenItems(byte);
    }
    if (this.depth > 0) this.item.push(chunk.subarray(from));
    else this.rest.push(chunk.slice(from));
    return items;
  }

  end(): unknown {
    return parseItem({ pieces: [...this.rest, ...this.item] });
  }

  private readString(byte: number): void {
    if (this.isEscaped) this.isEscaped = false;
    else if (byte === BACKSLASH) this.isEscaped = true;
    else if (byte === QUOTE) this.isInString = false;
    else if (this.depth === 0 && this.text.length < MAX_NAME_LENGTH) {
      this.text += String.fromCharCode(byte);
    }
  }

  private readBetweenItems(byte: number): void {
    if (byte === COLON) this.name = this.text;
    else if (byte === COMMA) this.name = '';
    else if (byte === OBJECT_END || byte === LIST_END) this.enclosing.pop();
    else if (byte === OBJECT || byte === LIST) {
      const isNamed = this.name !== '' || this.enclosing.length === 0;
      const isWanted = byte === LIST && isNamed && this.lists.includes(this.name);
      this.enclosing.push(isWanted ? this.name : undefined);
      this.name = '';
    }
  }
}

export function concatBytes(chunks: Uint8Array[]): Uint8Array {
  const [only] = chunks;
  if (only && chunks.length === 1) return only;
  const whole = new Uint8Array(countBytes(chunks));
  let at = 0;
  for (const piece of chunks) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}

export const parseItem = ({ pieces }: Pick<JsonItem, 'pieces'>): unknown =>
  JSON.parse(wellFormedJson(new TextDecoder().decode(concatBytes(pieces))));

/**
 * Returns the objects of a list in a JSON text, each parsed on demand. Invalid JSON throws after
 * the last item at the latest.
 */
export async function* streamJsonItems(
  chunks: AsyncIterable<Uint8Array>,
  ...lists: string[]
): AsyncGenerator<unknown> {
  const parser = new JsonItemParser(lists);
  for await (const piece of chunks) {
    for (const item of parser.write(piece)) yield parseItem(item);
  }
  parser.end();
}
