import { readReferences } from '../../../src/i18n/characterReferences';
import type { Workspace } from '../../context';
import type { AttachmentRecord } from '../../wire';
import { attachmentOf, findFileByPath } from '../files/files';

const TAG = /<attached-(?:image|file) path="([^"]*)" name="([^"]*)" \/>/g;

/** The files named by the tags in a text. A tag that somebody typed counts only when it names a
 * file that this account has been given. */
export function attachmentsIn(w: Workspace, text: string): AttachmentRecord[] {
  return [...text.matchAll(TAG)].flatMap(([, path = '', name = '']) => {
    const file = findFileByPath(w, readReferences(path));
    return file ? [attachmentOf({ ...file, name: readReferences(name) || file.name })] : [];
  });
}

export const withoutTags = (text: string): string => text.replace(TAG, '').trim();
