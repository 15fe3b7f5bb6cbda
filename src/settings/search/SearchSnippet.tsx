const references: [RegExp, string][] = [
  [/&lt;/g, '<'],
  [/&gt;/g, '>'],
  [/&quot;/g, '"'],
  [/&apos;|&#39;/g, "'"],
];

const decodeNumber = (reference: string, digits: string) =>
  Number(digits) <= 0x10ffff ? String.fromCodePoint(Number(digits)) : reference;

/** The ampersand comes last, so that nothing is decoded twice. */
export function decodeEntities(text: string): string {
  let decoded = text;
  for (const [reference, sign] of references) decoded = decoded.replace(reference, sign);
  return decoded.replace(/&#(\d+);/g, decodeNumber).replace(/&amp;/g, '&');
}

/** A piece of text in which the engine has marked what was looked for. No other markup counts. */
export function SearchSnippet({ snippet }: { snippet: string }) {
  let at = 0;
  return snippet.split(/(<mark>[\s\S]*?<\/mark>)/).map((piece) => {
    at += piece.length;
    const marked = /^<mark>([\s\S]*)<\/mark>$/.exec(piece)?.[1];
    if (marked === undefined) return decodeEntities(piece);
    return <mark key={at}>{decodeEntities(marked)}</mark>;
  });
}
