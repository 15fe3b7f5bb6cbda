import { withoutAttachmentTags } from './attachments';

/** Returns the start of a message on one line, for a list or a sentence. */
export function toSingleLine(text: string, maxLength = 120): string {
  const line = withoutAttachmentTags(text).replace(/\s+/g, ' ').trim();
  return line.length > maxLength ? `${line.slice(0, maxLength - 1).trimEnd()}…` : line;
}
