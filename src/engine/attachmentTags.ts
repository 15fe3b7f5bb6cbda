// Attachments are tags at the end of a message's text. `writeAttachmentTags.ts` writes them, client
// and engine read them.
import { replaceAttachmentTags } from '../i18n/botText';
import { decodeHtmlEntities } from '../i18n/decodeHtmlEntities';
import type { Attachment } from './records/types';

/** Matches exactly what `formatAttachmentTag` writes, with the path and the name. */
export const writtenTagPattern = /<attached-(?:image|file) path="([^"]*)" name="([^"]*)" \/>/g;

/**
 * An attachment tag by itself, or with its content and closing tag. Bots and other engines also write
 * this form. It is too slow for the engine, which reads the messages of everybody.
 */
const tagPattern =
  /<attached-(?:image|file)\b[^>]*>(?:(?<!\/>)[\s\S]*?<\/attached-(?:image|file)\s*>)?/gi;

function attributeOf(tag: string, name: 'path' | 'name'): string {
  return decodeHtmlEntities(new RegExp(`\\s${name}="([^"]*)"`, 'i').exec(tag)?.[1] ?? '');
}

/** Splits a sent text into what the user has typed and the attachments. */
export function parseAttachmentTags(sent: unknown): { text: string; attachments: Attachment[] } {
  if (typeof sent !== 'string') return { text: '', attachments: [] };
  const tags = sent.match(tagPattern);
  if (!tags) return { text: sent, attachments: [] };
  const attachments = tags.flatMap((tag): Attachment[] => {
    const path = attributeOf(tag, 'path');
    const kind = /^<attached-image/i.test(tag) ? 'image' : 'file';
    return path === '' ? [] : [{ kind, path, name: attributeOf(tag, 'name') || path }];
  });
  return { text: sent.replace(tagPattern, '').trim(), attachments };
}

/**
 * Puts the attachment tags of the sent text back into its edited form, which shows a marker for
 * each file. If the user has deleted a marker, its file is dropped.
 */
export function restoreAttachmentTags(sent: string, edited: string): string {
  return (sent.match(tagPattern) ?? []).reduce(
    (text, tag) => text.replace(replaceAttachmentTags(tag), () => tag),
    edited,
  );
}
