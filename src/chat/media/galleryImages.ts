import { attachmentUrl } from '../../engine/endpoints/attachmentUrl';
import { safeImageSrc } from '../../engine/records/image';
import type { Attachment, Message } from '../../engine/records/types';

export interface GalleryImage {
  attachment: Attachment;
  src: string;
}

/** Returns the image URL of an attachment, or null if the path is not safe to load. */
export const getAttachmentSrc = ({ path }: Attachment) => safeImageSrc(attachmentUrl(path));

/** Returns the images of a message that the gallery shows. A single image needs no gallery. */
export function galleryImages({ attachments = [] }: Pick<Message, 'attachments'>): GalleryImage[] {
  const images = attachments.flatMap((attachment) => {
    const src = attachment.kind === 'image' && getAttachmentSrc(attachment);
    return src ? [{ attachment, src }] : [];
  });
  return images.length > 1 ? images : [];
}
