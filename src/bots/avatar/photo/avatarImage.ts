import { translate } from '../../../i18n/translate';
import { isAvatarPhotoDataUrl } from '../looks/customAvatar';

const errorTexts = {
  type: 'Нужна картинка PNG, JPEG или WebP.',
  size: 'Файл больше 8 МБ — выберите фото поменьше.',
  decode: 'Не удалось прочитать фото.',
  encode: 'Не получилось сжать фото до 48 КБ — попробуйте другое.',
};
type AvatarImageCode = keyof typeof errorTexts;

export class AvatarImageError extends Error {
  constructor(readonly code: AvatarImageCode) {
    super(`avatar image: ${code}`);
    this.name = 'AvatarImageError';
  }
}

export const avatarErrorText = (error: unknown) =>
  translate(errorTexts[error instanceof AvatarImageError ? error.code : 'decode']);

export const AVATAR_SIZE = 256;
export const AVATAR_UPLOAD_MAX_BYTES = 8 * 1024 * 1024;
export const avatarFileTypes = ['image/png', 'image/jpeg', 'image/webp'];

/** The same shape as the browser's `ImageData`. */
export interface Pixels {
  data: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** Returns the error code for an unusable file, or undefined. */
export function checkAvatarFile({ type, size }: Pick<File, 'type' | 'size'>) {
  if (!avatarFileTypes.includes(type)) return 'type';
  if (size === 0) return 'decode';
  return size > AVATAR_UPLOAD_MAX_BYTES ? 'size' : undefined;
}

/**
 * Returns the centred square. For portrait photos it is moved up a little, where faces usually
 * are.
 */
export function getCropSquare(width: number, height: number) {
  const side = Math.min(width, height);
  return {
    side,
    x: (width - side) / 2,
    y: (height - side) * (height > width ? 0.4 : 0.5),
  };
}

type DecodedImage = ImageBitmap | HTMLImageElement;

async function loadImage(source: Blob | string): Promise<HTMLImageElement> {
  const url = typeof source === 'string' ? source : URL.createObjectURL(source);
  try {
    const image = new Image();
    image.decoding = 'async';
    image.src = url;
    await image.decode();
    return image;
  } finally {
    if (typeof source !== 'string') URL.revokeObjectURL(url);
  }
}

const getImageSize = (image: DecodedImage) =>
  image instanceof HTMLImageElement
    ? { width: image.naturalWidth, height: image.naturalHeight }
    : image;

/**
 * Decodes an image with `createImageBitmap`, or with an image element if that is not possible.
 * Both apply the photo's EXIF orientation.
 */
export async function decodeAvatarImage(source: Blob | string): Promise<DecodedImage> {
  try {
    const image =
      typeof source === 'string' || !window.createImageBitmap
        ? await loadImage(source)
        : await createImageBitmap(source, { imageOrientation: 'from-image' }).catch(() =>
            loadImage(source),
          );
    const { width, height } = getImageSize(image);
    if (width > 0 && height > 0) return image;
  } catch {
    // Any failure is reported as a decode error below.
  }
  throw new AvatarImageError('decode');
}

export async function cropAvatarSquare(source: File | string): Promise<Pixels> {
  if (typeof source !== 'string') {
    const errorCode = checkAvatarFile(source);
    if (errorCode) throw new AvatarImageError(errorCode);
  } else if (!/^data:image\/(?:png|jpeg|webp);base64,/.test(source)) {
    throw new AvatarImageError('type');
  }
  const image = await decodeAvatarImage(source);
  try {
    const canvas = document.createElement('canvas');
    canvas.width = AVATAR_SIZE;
    canvas.height = AVATAR_SIZE;
    const context = canvas.getContext('2d', { willReadFrequently: true });
    if (!context) throw new AvatarImageError('decode');
    context.imageSmoothingEnabled = true;
    context.imageSmoothingQuality = 'high';
    const { width, height } = getImageSize(image);
    const { side, x, y } = getCropSquare(width, height);
    context.drawImage(image, x, y, side, side, 0, 0, AVATAR_SIZE, AVATAR_SIZE);
    return context.getImageData(0, 0, AVATAR_SIZE, AVATAR_SIZE);
  } finally {
    if ('close' in image) image.close();
  }
}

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
