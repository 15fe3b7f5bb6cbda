import type { FileLink, FileLinkContext } from '../../../content';
import { IMAGE_EXT_RE, TEXT_EXT_RE } from '../../../content/markdown/links/imageFileLinks';
import { sidePanel } from '../../../shell/stores/sidePanel';
import { createFilePreview } from './createFilePreview';
import { fetchFileForOpening } from './messageFileCache';

/** Shows a file in the side panel, or downloads it if there is no preview. */
export async function openChatFileLink(
  context: FileLinkContext,
  { name, path }: FileLink,
): Promise<void> {
  const file = await fetchFileForOpening(context, path);
  const preview = await createFilePreview(file, {
    name,
    isImage: IMAGE_EXT_RE.test(path),
    isText: TEXT_EXT_RE.test(path),
  });
  if (preview.kind === 'file') preview.download();
  else sidePanel.showSidePanelPreview(preview);
}
