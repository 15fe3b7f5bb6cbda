import { isAvatarPhotoDataUrl } from '../looks/customAvatar';
import type { Pixels } from './crop';
import { AvatarImageError } from './errors';

const formats = ['image/webp', 'image/jpeg'];
const qualities = [0.86, 0.78, 0.7, 0.6, 0.5, 0.4, 0.3];

/** Returns the image in the best quality that fits the size limit of a stored avatar. */
export function encodeAvatarImage({ data, width, height }: Pixels): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  const context = canvas.getContext('2d');
  if (!context) throw new AvatarImageError('encode');
  context.putImageData(new ImageData(data, width, height), 0, 0);
  for (const format of formats) {
    for (const quality of qualities) {
      const url = canvas.toDataURL(format, quality);
      // Browsers return a PNG if they do not support the requested format.
      if (!url.startsWith(`data:${format};`)) break;
      if (isAvatarPhotoDataUrl(url)) return url;
    }
  }
  throw new AvatarImageError('encode');
}
