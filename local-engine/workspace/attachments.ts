import type { Workspace } from '../context';
import type { AttachmentRecord } from '../wire';
import { attachmentOf, findFileByPath } from './files';

const TAG = /<attached-(?:image|file) path="([^"]*)" name="([^"]*)" \/>/g;
const SIGNS: Record<string, string> = {
  '&quot;': '"',
  '&lt;': '<',
  '&gt;': '>',
  '&#9;': '\t',
  '&#13;': '\r',
  '&#10;': '\n',
  '&amp;': '&',
};

const readValue = (text: string): string =>
  text.replace(/&(?:quot|lt|gt|amp|#9|#13|#10);/g, (sign) => SIGNS[sign] ?? sign);

/** The files named by the tags in a text. A tag that somebody typed counts only when it names a
 * file that this account has been given. */
export function attachmentsIn(w: Workspace, text: string): AttachmentRecord[] {
  return [...text.matchAll(TAG)].flatMap(([, path = '', name = '']) => {
    const file = findFileByPath(w, readValue(path));
    return file ? [attachmentOf({ ...file, name: readValue(name) || file.name })] : [];
  });
}

export const withoutTags = (text: string): string => text.replace(TAG, '').trim();
