import { markdownToClipboardSeq59 } from '../../../../content/markdown/copy/markdownToClipboard';
import { shortenText } from '../../../../engine/records/coerce';
import { replaceAttachmentTags } from '../../../../i18n/botText';
import { wordsOf } from '../edit/fileMarkers';

/** No preview is longer, and a message may be very long. */
const mostRead = 2000;

/** The words of a message in one line: no files, and no signs of formatting. */
export function messagePreviewText(text: string, most = 140): string {
  const words = wordsOf(replaceAttachmentTags(text)).slice(0, mostRead);
  const line = markdownToClipboardSeq59(words).plain.replace(/\s+/g, ' ').trim();
  return shortenText(line, most);
}
