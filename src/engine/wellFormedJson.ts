/** Matches half of an escaped surrogate pair, a whole pair, or any other escape sequence. */
const escapes = /\\(?:u(d[89ab][\da-f]{2})(\\ud[c-f][\da-f]{2})?|u(d[c-f][\da-f]{2})|.)/gis;

/**
 * Replaces lone surrogates in JSON. Programs that cut texts leave halves of emoji. They are valid
 * in JSON, but they crash the database.
 */
export const wellFormedJson = (json: string): string =>
  /\\ud[89a-f]/i.test(json)
    ? json.replace(escapes, (found, first, second, last) =>
        (first && !second) || last ? '\\ufffd' : found,
      )
    : json;
