import { type Json, recordsOf } from '../../engine/migration/fields';

/** ChatGPT puts marks for sources, names and lists of links into its answers, which only its own page
 * can show. Most of them come with words that anybody can read. */
export function readChatGptMarks(text: string, { content_references }: Json): string {
  if (!text.includes('\uE200')) return text;
  let readable = text;
  for (const { matched_text: mark, alt } of recordsOf(content_references)) {
    if (typeof mark !== 'string' || !mark.startsWith('\uE200') || typeof alt !== 'string') continue;
    readable = readable.replaceAll(mark, () => alt);
  }
  return readable
    .replace(/\uE200entity\uE202\["[^"]*","([^"]*)"[^\uE201]*\uE201/g, '$1')
    .replace(/ ?\uE200[^\uE201]*\uE201/g, '');
}

/** Grok does so with elements of its page. */
export const dropGrokMarks = (text: string): string =>
  text.replace(/<grok:render\b[\s\S]*?<\/grok:render>/g, '');

/** Claude's text has a notice in the place of everything that it wrote beside its words. */
export const dropClaudeMarks = (text: string): string =>
  text.replace(/```\s*This block is not supported on your current device yet\.\s*```\s*/g, '');
