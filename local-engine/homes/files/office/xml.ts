/** A tag of XML, or the text between two of them. */
export interface XmlPart {
  /** Without the prefix that each program chooses for itself. */
  name: string;
  isEnd: boolean;
  attributes: string;
  text: string;
}

const characters: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" };

const plain = (text: string): string =>
  text.replaceAll(
    /&(?:#(\d{1,7})|#x([\da-f]{1,6})|(\w{2,4}));/gi,
    (reference, decimal, hex, name) => {
      const code = decimal ? Number(decimal) : Number.parseInt(hex, 16);
      if (name) return characters[name] ?? reference;
      return code <= 0x10ffff ? String.fromCodePoint(code) : reference;
    },
  );

/** Reads XML from its beginning to its end. An empty element comes as a beginning and an end. */
export function* readXml(xml: string): Generator<XmlPart> {
  for (let at = 0; at < xml.length; ) {
    const begin = xml.indexOf('<', at);
    const text = plain(xml.slice(at, begin < 0 ? xml.length : begin));
    if (text) yield { name: '', isEnd: false, attributes: '', text };
    const end = begin < 0 ? -1 : xml.indexOf('>', begin);
    if (end < 0) return;
    at = end + 1;
    const [, slash, name = '', attributes = ''] =
      /^(\/?)(?:[\w.-]+:)?([\w.-]+)(.*)$/s.exec(xml.slice(begin + 1, end)) ?? [];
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

/** An attribute, whatever prefix it has. */
export function attributeOf({ attributes }: XmlPart, name: string): string | undefined {
  const [, double, single] = patternFor(name).exec(attributes) ?? [];
  const value = double ?? single;
  return value === undefined ? undefined : plain(value);
}
