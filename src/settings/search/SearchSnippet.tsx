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
function decodeEntities(text: string): string {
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

/**
 * Returns the texts to highlight in an opened message: the first group of adjacent matches, and
 * its first word alone in case the group is not found.
 */
export function getMarkedTexts(snippet: string): string[] {
  const [matches = ''] = /<mark>[^<]*<\/mark>(?:\s+<mark>[^<]*<\/mark>)*/.exec(snippet) ?? [];
  const toPlainText = (html: string) => decodeEntities(html.replace(/<\/?mark>/g, ''));
  const [first = ''] = matches.split('</mark>');
  return [...new Set([toPlainText(matches), toPlainText(first)])].filter(Boolean);
}
