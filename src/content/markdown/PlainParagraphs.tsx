const longestPiece = 4000;

/** Cuts a text without line ends where a word ends, as far as it has words. */
function* cutLongParagraph(paragraph: string): Generator<string> {
  let start = 0;
  while (paragraph.length - start > longestPiece) {
    const space = paragraph.lastIndexOf(' ', start + longestPiece);
    const end = space > start ? space : start + longestPiece;
    yield paragraph.slice(start, end);
    start = end;
  }
  yield paragraph.slice(start);
}

/** The text as it was written, in pieces that a page lays out fast. */
export const plainParagraphs = (text: string): string[] =>
  text
    .replace(/\r\n?/g, '\n')
    .split(/\n{2,}/)
    .flatMap((paragraph) => [...cutLongParagraph(paragraph.trimEnd())])
    .filter(Boolean);

export function PlainParagraphs({ text }: { text: string }) {
  return plainParagraphs(text).map((paragraph, position) => (
    <p
      // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds paragraphs at its end
      key={position}
      className="message-plain message-p-seq58 md-plain-seq62"
      data-md-plain-seq62
    >
      {paragraph}
    </p>
  ));
}
