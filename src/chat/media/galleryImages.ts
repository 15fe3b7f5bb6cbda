import { attachmentUrl } from '../../engine/endpoints/attachmentUrl';
import { safeImageSrc } from '../../engine/records/image';
import type { Attachment, Message } from '../../engine/records/types';

export interface GalleryImage {
  attachment: Attachment;
  src: string;
}

/** Where the page may load a stored picture from. */
export const attachmentSrc = ({ path }: Attachment) => safeImageSrc(attachmentUrl(path));

/** The pictures of a message that stand in a grid: all that can be shown, if there are several. */
export function galleryImages({ attachments = [] }: Pick<Message, 'attachments'>): GalleryImage[] {
  const images = attachments.flatMap((attachment) => {
    const src = attachment.kind === 'image' && attachmentSrc(attachment);
    return src ? [{ attachment, src }] : [];
  });
  return images.length > 1 ? images : [];
}
