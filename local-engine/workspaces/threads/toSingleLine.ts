import { withoutAttachmentTags } from './attachments';

/** A message can have a million characters. Its files are named at the end of its text. */
const MAX_READ = 20_000;

/** Returns the start of a message on one line, for a list or a sentence. */
export function toSingleLine(text: string, maxLength = 120): string {
  const line = withoutAttachmentTags(text.slice(0, MAX_READ)).replace(/\s+/g, ' ').trim();
  return line.length > maxLength ? `${line.slice(0, maxLength - 1).trimEnd()}…` : line;
}
