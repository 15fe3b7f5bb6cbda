import type { Attachment } from './records/types';

const xmlEntities: [character: string, reference: string][] = [
  ['&', '&amp;'],
  ['"', '&quot;'],
  ['<', '&lt;'],
  ['>', '&gt;'],
  ['\t', '&#9;'],
  ['\r', '&#13;'],
  ['\n', '&#10;'],
];

const escapeAttribute = (text: string) =>
  xmlEntities.reduce(
    (result, [character, reference]) => result.replaceAll(character, reference),
    text,
  );

/** Formats an attachment as a tag in the text of a message. */
export function formatAttachmentTag({ kind, path, name }: Attachment): string {
  const tag = kind === 'image' ? 'attached-image' : 'attached-file';
  return `<${tag} path="${escapeAttribute(path)}" name="${escapeAttribute(name)}" />`;
}

/** Returns the text to send: the typed text, followed by a tag for each attachment. */
export function withAttachmentTags(text: string, attachments: Attachment[]): string {
  return [text.trim(), ...attachments.map(formatAttachmentTag)]
    .filter((part) => part !== '')
    .join('\n\n');
}
