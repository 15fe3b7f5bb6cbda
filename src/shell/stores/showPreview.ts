import { tell } from '../../engine/pageEvents';
import { mediaMatches } from '../device/probe';
import { type SidePanelPreview, sidePanel } from './sidePanel';

/** Here the panel shows a picture hardly larger than the chat does. */
const smallScreen = '(max-width: 600px), (pointer: coarse)';

/** Not every browser shows every kind of picture, such as HEIC. */
async function canShow(src: string): Promise<boolean> {
  const picture = new Image();
  picture.src = src;
  return picture.decode().then(
    () => true,
    () => false,
  );
}

/** Shows a file beside the chat, and on a phone a picture as large as the screen. */
export async function showPreview(preview: SidePanelPreview): Promise<void> {
  const isWhole =
    preview.kind === 'image' && mediaMatches(smallScreen) && (await canShow(preview.src));
  if (!isWhole) return sidePanel.showSidePanelPreview(preview);
  sidePanel.keepPreview(preview);
  const { src, name: alt } = preview;
  tell('tolva:lightbox-seq62', { shots: [{ src, alt }], index: 0 });
}
