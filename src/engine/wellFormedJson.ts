/** Half a character as JSON writes it, both halves of one, or any other escape. */
const escapes = /\\(?:u(d[89ab][\da-f]{2})(\\ud[c-f][\da-f]{2})?|u(d[c-f][\da-f]{2})|.)/gis;

/** JSON in which every text is well-formed. Programs that cut texts leave halves of an emoji, which
 * pass through any JSON, and at which a database ends. */
export const wellFormedJson = (json: string): string =>
  /\\ud[89a-f]/i.test(json)
    ? json.replace(escapes, (found, first, second, last) =>
        (first && !second) || last ? '\\ufffd' : found,
      )
    : json;
