/** What the services take at once. */
const MOST = 4000;

/** The words of a Markdown text as somebody would read them out, up to the last whole sentence that
 * a service takes. */
export function toSpokenText(markdown: string): string {
  const words = markdown
    .replace(/^(```|~~~)[\s\S]*?(^\1[`~]*\s*$|$(?![\s\S]))/gm, '')
    .replace(/!\[[^[\]]*\]\([^)[]*\)/g, '')
    .replace(/\[([^[\]]+)\]\([^)[]*\)/g, '$1')
    .replace(/https?:\/\/\S+/g, '')
    .replace(/^[^\S\n]*(#{1,6}|>|[-*+]( \[[ xX]\])?)\s+/gm, '')
    .replace(/^[\s|:-]+$/gm, '')
    .replace(/\|/g, ' ')
    .replace(/(\*\*|__|~~|`)/g, '')
    .replace(/(^|\s)[*_](\S.{0,300}?)[*_](?=\W|$)/gm, '$1$2')
    .replace(/[ \t]+/g, ' ')
    .replace(/(?<!\s)\s*\n\s*/g, '\n')
    .trim();
  if (words.length <= MOST) return words;
  const start = words.slice(0, MOST);
  const end = Math.max(...['. ', '! ', '? ', '\n'].map((mark) => start.lastIndexOf(mark)));
  return end > 0 ? start.slice(0, end + 1).trim() : start;
}
