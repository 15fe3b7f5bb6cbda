import { markdownToClipboardSeq59 } from '../../../content/markdown/copy/markdownToClipboard';
import { shortenText } from '../../../engine/shortenText';
import { replaceAttachmentTags } from '../../../i18n/botText';
import { removeFileMarkers } from './fileMarkers';

/**
 * Longer texts are cut before the Markdown is removed, to save time. Previews are always shorter
 * than this.
 */
const MAX_INPUT_LENGTH = 2000;

/** Returns the text of a message in one line, without files and Markdown marks. */
export function messagePreviewText(text: string, limit = 140): string {
  const words = removeFileMarkers(replaceAttachmentTags(text)).slice(0, MAX_INPUT_LENGTH);
  const line = markdownToClipboardSeq59(words).plain.replace(/\s+/g, ' ').trim();
  return shortenText(line, limit);
}
