import { withoutTags } from './attachments';

/** The beginning of a message as one line that fits into a list or a sentence. */
export function inOneLine(text: string, longest = 120): string {
  const line = withoutTags(text).replace(/\s+/g, ' ').trim();
  return line.length > longest ? `${line.slice(0, longest - 1).trimEnd()}…` : line;
}
