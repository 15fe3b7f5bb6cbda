import type { FileLink, FileLinkContext } from '../../../content';
import { IMAGE_EXT_RE, TEXT_EXT_RE } from '../../../content/markdown/links/imageFileLinks';
import { sidePanel } from '../../../shell/stores/sidePanel';
import { filePreview } from './filePreview';
import { fetchOpenedFile } from './messageFiles';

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
  if (preview.kind === 'file') preview.download();
  else sidePanel.showSidePanelPreview(preview);
}
