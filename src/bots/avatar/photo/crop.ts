import { AvatarImageError } from './errors';

export const AVATAR_SIZE = 256;
export const AVATAR_UPLOAD_MAX_BYTES = 8 * 1024 * 1024;
export const avatarFileTypes = ['image/png', 'image/jpeg', 'image/webp'];

/** Pixels as the platform's `ImageData` holds them. */
export interface Pixels {
  data: Uint8ClampedArray<ArrayBuffer>;
  width: number;
  height: number;
}

/** Why a file cannot become a face, or undefined when it can. */
export function checkAvatarFile({ type, size }: Pick<File, 'type' | 'size'>) {
  if (!avatarFileTypes.includes(type)) return 'type';
  if (size === 0) return 'decode';
  return size > AVATAR_UPLOAD_MAX_BYTES ? 'size' : undefined;
}

/** The square that is kept: the middle, but of an upright picture rather its upper part. */
export function squareIn(width: number, height: number) {
  const side = Math.min(width, height);
  return {
    side,
    x: (width - side) / 2,
    y: (height - side) * (height > width ? 0.4 : 0.5),
  };
}

type Decoded = ImageBitmap | HTMLImageElement;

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

const sizeOf = (image: Decoded) =>
  image instanceof HTMLImageElement
    ? { width: image.naturalWidth, height: image.naturalHeight }
    : image;

/** Both ways turn a photo upright as its camera noted. */
export async function decodeAvatarImage(source: Blob | string): Promise<Decoded> {
  try {
    const image =
      typeof source === 'string' || !window.createImageBitmap
        ? await loadImage(source)
        : await createImageBitmap(source, { imageOrientation: 'from-image' }).catch(() =>
            loadImage(source),
          );
    const { width, height } = sizeOf(image);
    if (width > 0 && height > 0) return image;
  } catch {
    // Said below.
  }
  throw new AvatarImageError('decode');
}

/** Cuts a square out of a picture and scales it to the size of a face. */
export async function cropAvatarSquare(source: File | string): Promise<Pixels> {
  if (typeof source !== 'string') {
    const refusal = checkAvatarFile(source);
    if (refusal) throw new AvatarImageError(refusal);
  } else if (!/^data:image\/(?:png|jpeg|webp);base64,/.test(source)) {
    throw new AvatarImageError('type');
  }
  const image = await decodeAvatarImage(source);
  try {
    const surface = document.createElement('canvas');
    surface.width = AVATAR_SIZE;
    surface.height = AVATAR_SIZE;
    const context = surface.getContext('2d', { willReadFrequently: true });
    if (!context) throw new AvatarImageError('decode');
    context.imageSmoothingEnabled = true;
    context.imageSmoothingQuality = 'high';
    const { width, height } = sizeOf(image);
    const { side, x, y } = squareIn(width, height);
    context.drawImage(image, x, y, side, side, 0, 0, AVATAR_SIZE, AVATAR_SIZE);
    return context.getImageData(0, 0, AVATAR_SIZE, AVATAR_SIZE);
  } finally {
    if ('close' in image) image.close();
  }
}
