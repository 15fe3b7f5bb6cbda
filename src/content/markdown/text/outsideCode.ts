const fence = '[ \\t]{0,3}(?:`{3,}|~{3,})';
const closingFence = `${fence}[ \\t]*(?![^\\n])`;
const code = new RegExp(
  `(?<![^\\n])${fence}[^\\n]*(?:\\n(?!${closingFence})[^\\n]*)*(?:\\n${closingFence})?|\`[^\`\\n]*\``,
  'g',
);

/** Changes running text and leaves code as it is. */
export function outsideCodeSeq59(text: string, transform: (text: string) => string): string {
  let result = '';
  let end = 0;
  for (const found of text.matchAll(code)) {
    result += transform(text.slice(end, found.index)) + found[0];
    end = found.index + found[0].length;
  }
  return result + transform(text.slice(end));
}

export const withoutCode = (text: string): string => text.replace(code, '');

/** An address between brackets may hold pairs of its own, as in ".../Tea_(drink)". */
export const addressInBrackets = 'https?:\\/\\/[^\\s()<>]+(?:\\([^\\s()<>]*\\)[^\\s()<>]*)*';
const parenthesisedLink = new RegExp(`\\(([^()\\]\\n]{1,200})\\)\\((${addressInBrackets})\\)`, 'g');

/** Models often write `(label)(address)` where they mean a link. */
export const relayParenLinksSeq59 = (text: string): string =>
  text.includes(')(http')
    ? outsideCodeSeq59(text, (running) => running.replace(parenthesisedLink, '[$1]($2)'))
    : text;
