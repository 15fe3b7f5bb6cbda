import type { LibraryItem } from '../../../../engine/records/workspaceTypes';

export type Preview = { name: string; blob: Blob } & (
  | { kind: 'image' }
  | { kind: 'text' | 'page'; text: string }
);

const maxCharacters = 100_000;
// The `xml` must be a whole word: Office files have it inside their types, but they are ZIP
// archives.
const textMimeTypes = /^(text\/|application\/([\w.-]+\+)?(json|xml)\b)/;
// Browsers that cannot display HEIC images report no type for them, so the file name decides.
const heicFileName = /\.hei[cf]$/i;
const textFileName = /\.(md|txt|json|csv|tsx?|jsx?|css|html|xml)$/i;

/** Returns null if the file can only be downloaded. */
export async function previewFile(
  { name, kind }: Pick<LibraryItem, 'name' | 'kind'>,
  blob: Blob,
): Promise<Preview | null> {
  if (kind === 'image' || blob.type.startsWith('image/') || heicFileName.test(name)) {
    return { kind: 'image', name, blob };
  }
  if (kind === 'page' || kind === 'app') {
    return { kind: 'page', name, blob, text: await blob.text() };
  }
  if (!textMimeTypes.test(blob.type) && !textFileName.test(name)) return null;
  return { kind: 'text', name, blob, text: (await blob.text()).slice(0, maxCharacters) };
}
