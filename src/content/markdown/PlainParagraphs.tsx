const maxParagraphLength = 4000;

/** Splits a long text without line breaks, at a space if possible. */
function* splitLongParagraph(paragraph: string): Generator<string> {
  let start = 0;
  while (paragraph.length - start > maxParagraphLength) {
    const space = paragraph.lastIndexOf(' ', start + maxParagraphLength);
    const end = space > start ? space : start + maxParagraphLength;
    yield paragraph.slice(start, end);
    start = end;
  }
  yield paragraph.slice(start);
}

/** Splits plain text into paragraphs that are short enough to be laid out fast. */
export const splitPlainParagraphs = (text: string): string[] =>
  text
    .replace(/\r\n?/g, '\n')
    .split(/\n{2,}/)
    .flatMap((paragraph) => [...splitLongParagraph(paragraph.trimEnd())])
    .filter(Boolean);

export function PlainParagraphs({ text }: { text: string }) {
  return splitPlainParagraphs(text).map((paragraph, position) => (
    <p
      // biome-ignore lint/suspicious/noArrayIndexKey: while an answer streams, paragraphs are only added at the end
      key={position}
      className="message-plain message-p-seq58 md-plain-seq62"
      data-md-plain-seq62
    >
      {paragraph}
    </p>
  ));
}
