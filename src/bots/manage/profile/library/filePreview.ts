import type { LibraryItem } from '../../../../engine/records/workspaceTypes';

export type Preview = { name: string; blob: Blob } & (
  | { kind: 'image' }
  | { kind: 'text' | 'page'; text: string }
);

const mostCharacters = 100_000;
// Office files have "xml" inside their types, but are packed.
const textType = /^(text\/|application\/([\w.-]+\+)?(json|xml)\b)/;
// Browsers that cannot show these give them no type either.
const pictureName = /\.hei[cf]$/i;
const textName = /\.(md|txt|json|csv|tsx?|jsx?|css|html|xml)$/i;

/** How a file can be looked at here; null when it can only be saved. */
export async function previewFile(
  { name, kind }: Pick<LibraryItem, 'name' | 'kind'>,
  blob: Blob,
): Promise<Preview | null> {
  if (kind === 'image' || blob.type.startsWith('image/') || pictureName.test(name)) {
    return { kind: 'image', name, blob };
  }
  if (kind === 'page' || kind === 'app') {
    return { kind: 'page', name, blob, text: await blob.text() };
  }
  if (!textType.test(blob.type) && !textName.test(name)) return null;
  return { kind: 'text', name, blob, text: (await blob.text()).slice(0, mostCharacters) };
}
