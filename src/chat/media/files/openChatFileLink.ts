import type { FileLink, FileLinkContext } from '../../../content';
import { IMAGE_EXT_RE, TEXT_EXT_RE } from '../../../content/markdown/links/fileLinks';
import { neighbours } from '../../../shell/screens/neighbours';
import { openLightbox } from '../viewer/lightbox';
import { filePreview } from './filePreview';
import { fetchOpenedFile } from './messageFiles';

/** The picture in the viewer; its address ends when the next one is opened. */
let shownPicture = '';

/** Shows the file if the client can, and saves it otherwise. */
export async function openChatFileLink(
  context: FileLinkContext,
  { name, path }: FileLink,
): Promise<void> {
  const file = await fetchOpenedFile(context, path);
  const preview = await filePreview(file, {
    name,
    isImage: IMAGE_EXT_RE.test(path),
    isText: TEXT_EXT_RE.test(path),
  });
  if (preview.kind !== 'file' && neighbours.sidePanel) {
    neighbours.sidePanel.showSidePanelPreview(preview);
  } else if (preview.kind === 'image') {
    URL.revokeObjectURL(shownPicture);
    shownPicture = preview.src;
    openLightbox([{ src: preview.src, alt: name }]);
  } else {
    preview.download();
  }
}
