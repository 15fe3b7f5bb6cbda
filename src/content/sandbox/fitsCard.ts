import { byteLength } from '../../engine/byteLength';

const maxCardBytes = 100_000;

/** Whether a page is small enough to be shown as an HTML card. */
export const fitsCard = (html: string): boolean =>
  // A UTF-16 code unit takes at most three bytes in UTF-8, so short texts need no encoding.
  html.length * 3 <= maxCardBytes || byteLength(html) <= maxCardBytes;
