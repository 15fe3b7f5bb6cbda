/** Text length that all voice services accept. */
const MAX_CHARACTERS = 4000;

/**
 * Removes Markdown and links, so that the text can be read aloud. A long text ends after the last
 * whole sentence within the limit.
 */
export function toSpokenText(markdown: string): string {
  const text = markdown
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
  if (text.length <= MAX_CHARACTERS) return text;
  const start = text.slice(0, MAX_CHARACTERS);
  const end = Math.max(...['. ', '! ', '? ', '\n'].map((mark) => start.lastIndexOf(mark)));
  return end > 0 ? start.slice(0, end + 1).trim() : start;
}
