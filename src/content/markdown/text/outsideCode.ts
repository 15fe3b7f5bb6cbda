const fence = '[ \\t]{0,3}(?:`{3,}|~{3,})';
const closingFence = `${fence}[ \\t]*(?![^\\n])`;
const codePattern = new RegExp(
  `(?<![^\\n])${fence}[^\\n]*(?:\\n(?!${closingFence})[^\\n]*)*(?:\\n${closingFence})?|\`[^\`\\n]*\``,
  'g',
);

/** Applies `transform` to the text outside code blocks and inline code. */
export function outsideCodeSeq59(text: string, transform: (text: string) => string): string {
  let result = '';
  let end = 0;
  for (const found of text.matchAll(codePattern)) {
    result += transform(text.slice(end, found.index)) + found[0];
    end = found.index + found[0].length;
  }
  return result + transform(text.slice(end));
}

export const removeCode = (text: string): string => text.replace(codePattern, '');

/** URLs may contain pairs of parentheses, as in ".../Tea_(drink)". */
export const urlInParentheses = 'https?:\\/\\/[^\\s()<>]+(?:\\([^\\s()<>]*\\)[^\\s()<>]*)*';
const parenthesisedLink = new RegExp(`\\(([^()\\]\\n]{1,200})\\)\\((${urlInParentheses})\\)`, 'g');

/** Converts `(label)(url)` to a Markdown link, because models often confuse the two. */
export const relayParenLinksSeq59 = (text: string): string =>
  text.includes(')(http')
    ? outsideCodeSeq59(text, (running) => running.replace(parenthesisedLink, '[$1]($2)'))
    : text;
