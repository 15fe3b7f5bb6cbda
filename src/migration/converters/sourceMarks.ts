import { type Json, recordsOf } from '../../engine/migration/fields';

/**
 * ChatGPT marks sources, names and link lists with special characters that only its own page can
 * show. Replaces the marks with their alternative text, or removes them.
 */
export function replaceChatGptMarks(text: string, { content_references }: Json): string {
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

/** Removes the custom elements that only Grok's own page can show. */
export const removeGrokMarks = (text: string): string =>
  text.replace(/<grok:render\b[\s\S]*?<\/grok:render>/g, '');

/** Removes the notices that Claude's export contains in place of generated documents. */
export const removeClaudeMarks = (text: string): string =>
  text.replace(/```\s*This block is not supported on your current device yet\.\s*```\s*/g, '');
