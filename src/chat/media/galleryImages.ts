import { safeImageSrc } from '../../engine/records/image';
import type { Attachment, Message } from '../../engine/records/types';
import type { WorkspaceStore } from '../../shell/stores/types';

export interface GalleryImage {
  attachment: Attachment;
  src: string;
}

/** Where the page may load a stored picture from. */
export const attachmentSrc = (
  { path }: Attachment,
  workspaceStore: Pick<WorkspaceStore, 'attachmentUrl'>,
) => safeImageSrc(workspaceStore.attachmentUrl(path));

/** The pictures of a message that stand in a grid: all that can be shown, if there are several. */
export function galleryImages(
  { attachments = [] }: Pick<Message, 'attachments'>,
  workspaceStore: Pick<WorkspaceStore, 'attachmentUrl'>,
): GalleryImage[] {
  const images = attachments.flatMap((attachment) => {
    const src = attachment.kind === 'image' && attachmentSrc(attachment, workspaceStore);
    return src ? [{ attachment, src }] : [];
  });
  return images.length > 1 ? images : [];
}
