import { isAvatarPhotoDataUrl } from '../looks/custom';
import type { Pixels } from './crop';
import { AvatarImageError } from './errors';

const formats = ['image/webp', 'image/jpeg'];
const qualities = [0.86, 0.78, 0.7, 0.6, 0.5, 0.4, 0.3];

/** The best encoding that still fits into the store of looks. */
export function encodeAvatarImage({ data, width, height }: Pixels): string {
  const surface = document.createElement('canvas');
  surface.width = width;
  surface.height = height;
  const context = surface.getContext('2d');
  if (!context) throw new AvatarImageError('encode');
  context.putImageData(new ImageData(data, width, height), 0, 0);
  for (const format of formats) {
    for (const quality of qualities) {
      const url = surface.toDataURL(format, quality);
      // A platform that cannot write a format answers with another one.
      if (!url.startsWith(`data:${format};`)) break;
      if (isAvatarPhotoDataUrl(url)) return url;
    }
  }
  throw new AvatarImageError('encode');
}
