import { Parser } from 'htmlparser2';

/** A tag, or the text between two tags. */
export interface XmlToken {
  /** Without the namespace prefix, which differs between programs. Empty for a text. */
  name: string;
  isEnd: boolean;
  attributes: Record<string, string>;
  text: string;
}

/** Long documents are read in pieces, so that their tokens are not all in memory at once. */
const PIECE_LENGTH = 65_536;

const withoutPrefix = (name: string): string => name.slice(name.indexOf(':') + 1);

/**
 * Yields the tags and texts of a document in order. An empty element yields a start tag and an
 * end tag.
 */
export function* readXml(xml: string): Generator<XmlToken> {
  let tokens: XmlToken[] = [];
  const add = (token: Partial<XmlToken>) =>
    tokens.push({ name: '', isEnd: false, attributes: {}, text: '', ...token });
  const parser = new Parser(
    {
      onopentag: (name, attributes) => add({ name: withoutPrefix(name), attributes }),
      onclosetag: (name) => add({ name: withoutPrefix(name), isEnd: true }),
      ontext: (text) => add({ text }),
    },
    { xmlMode: true },
  );
  for (let at = 0; at < xml.length; at += PIECE_LENGTH) {
    parser.write(xml.slice(at, at + PIECE_LENGTH));
    yield* tokens;
    tokens = [];
  }
  parser.end();
  yield* tokens;
}

/** Returns the value of an attribute, whatever its namespace prefix. */
export const getAttribute = ({ attributes }: XmlToken, name: string): string | undefined =>
  attributes[name] ??
  Object.entries(attributes).find(([full]) => withoutPrefix(full) === name)?.[1];
