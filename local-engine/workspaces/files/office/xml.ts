/** A tag, or the text between two tags. */
export interface XmlToken {
  /** Without the namespace prefix, which differs between programs. */
  name: string;
  isEnd: boolean;
  attributes: string;
  text: string;
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const decodeEntities = (text: string): string =>
  text.replaceAll(
    /&(?:#(\d{1,7})|#x([\da-f]{1,6})|(\w{2,4}));/gi,
    (reference, decimal, hex, name) => {
      const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
      if (name) return entities[name] ?? reference;
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
    },
  );

/**
 * Yields the tags and texts of a document in order. An empty element yields a start tag and an
 * end tag.
 */
export function* readXml(xml: string): Generator<XmlToken> {
  for (let at = 0; at < xml.length; ) {
    const start = xml.indexOf('<', at);
    const text = decodeEntities(xml.slice(at, start < 0 ? xml.length : start));
    if (text) yield { name: '', isEnd: false, attributes: '', text };
    const end = start < 0 ? -1 : xml.indexOf('>', start);
    if (end < 0) return;
    at = end + 1;
    const [, slash, name = '', attributes = ''] =
      /^(\/?)(?:[\w.-]+:)?([\w.-]+)(.*)$/s.exec(xml.slice(start + 1, end)) ?? [];
    if (!name) continue;
    yield { name, isEnd: slash === '/', attributes, text: '' };
    if (attributes.endsWith('/')) yield { name, isEnd: true, attributes: '', text: '' };
  }
}

const patterns = new Map<string, RegExp>();

function patternFor(name: string): RegExp {
  const known = patterns.get(name);
  const pattern = known ?? new RegExp(`(?:^|[\\s:])${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`);
  if (!known) patterns.set(name, pattern);
  return pattern;
}

/** Returns the value of an attribute, whatever its namespace prefix. */
export function getAttribute({ attributes }: XmlToken, name: string): string | undefined {
  const [, double, single] = patternFor(name).exec(attributes) ?? [];
  const value = double ?? single;
  return value === undefined ? undefined : decodeEntities(value);
}
