const entityReplacements: [RegExp, string][] = [
  [/&lt;/g, '<'],
  [/&gt;/g, '>'],
  [/&quot;/g, '"'],
  [/&apos;|&#39;/g, "'"],
];

const decodeNumber = (reference: string, digits: string) =>
  Number(digits) <= 0x10ffff ? String.fromCodePoint(Number(digits)) : reference;

/**
 * Replaces HTML entities such as `&lt;` with their characters. `&amp;` is replaced last, so that
 * no text is decoded twice.
 */
export function decodeEntities(text: string): string {
  let decoded = text;
  for (const [reference, sign] of entityReplacements) decoded = decoded.replace(reference, sign);
  return decoded.replace(/&#(\d+);/g, decodeNumber).replace(/&amp;/g, '&');
}

/**
 * Renders a snippet in which the engine has marked the matches with `<mark>`. Other markup is
 * shown as text.
 */
export function SearchSnippet({ snippet }: { snippet: string }) {
  let at = 0;
  return snippet.split(/(<mark>[\s\S]*?<\/mark>)/).map((piece) => {
    at += piece.length;
    const marked = /^<mark>([\s\S]*)<\/mark>$/.exec(piece)?.[1];
    if (marked === undefined) return decodeEntities(piece);
    return <mark key={at}>{decodeEntities(marked)}</mark>;
  });
}
