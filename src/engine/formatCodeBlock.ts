/**
 * Formats a text as a Markdown code block. The fence is longer than any fence in the text, so the
 * text is shown unchanged.
 */
export function formatCodeBlock(text: string, language = 'text'): string {
  const longest = Math.max(2, ...[...text.matchAll(/`+/g)].map(([run]) => run.length));
  const fence = '`'.repeat(longest + 1);
  return `${fence}${language}\n${text}\n${fence}`;
}
