import { readFile } from 'node:fs/promises';
import { FairQueue } from '../../base/fairQueue';
import type { StoredFile } from './files';

export interface PreparedImage {
  image: Uint8Array;
  mediaType: string;
}

/**
 * In pixels. No model sees more detail, and some reject larger images when a request contains
 * many.
 */
const MAX_SIDE = 2000;
/** Maximum size of one image in a model request. */
export const MAX_IMAGE_BYTES = 1.5 * 1024 * 1024;
/**
 * Photos of phones have up to 110 million pixels. A file that claims to have more is not a photo.
 */
const MAX_SOURCE_PIXELS = 150_000_000;
const supportedTypes = /^image\/(png|jpe?g|gif|webp)$/;

const MAX_CACHED = 16;
/**
 * The prepared images by path. They are cached, because each model request contains all images of
 * the conversation again.
 */
const cache = new Map<string, Promise<PreparedImage | null>>();

/**
 * Node scales images on the same few threads that read files and compress responses. A message
 * with many photos must not occupy all of them.
 */
const conversions = new FairQueue();

async function convertImage(
  path: string,
  { bytes, mime }: StoredFile,
  accountId: string,
): Promise<PreparedImage | null> {
  const original = async () =>
    supportedTypes.test(mime) && bytes <= MAX_IMAGE_BYTES
      ? { image: await readFile(path), mediaType: mime }
      : null;
  try {
    const { default: sharp } = await import('sharp');
    const source = sharp(path, { limitInputPixels: MAX_SOURCE_PIXELS });
    const { width, height, format } = await source.metadata();
    // Rejects SVG images, whatever type the file claims to have: an SVG can be written so that
    // rendering it takes hours.
    if (format === 'svg') return null;
    const unchanged = Math.max(width, height) <= MAX_SIDE && (await original());
    if (unchanged) return unchanged;
    const scaled = source
      // Applies the rotation that phones store in the file.
      .rotate()
      .resize({
        width: MAX_SIDE,
        height: MAX_SIDE,
        fit: 'inside',
        withoutEnlargement: true,
      })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 82 });
    const image = await conversions.run(accountId, () => scaled.toBuffer());
    return { image, mediaType: 'image/jpeg' };
  } catch {
    // Sends the original file if it cannot be converted here. The model may still be able to read
    // it.
    return original().catch(() => null);
  }
}

/**
 * Returns an image in a form that every model provider accepts: the original file if it is small
 * enough, else a smaller JPEG. The same file always gives the same result. Returns null if there
 * is no image to show.
 */
export function prepareImage(
  path: string,
  file: StoredFile,
  accountId: string,
): Promise<PreparedImage | null> {
  const cached = cache.get(path);
  if (cached) return cached;
  const copy = convertImage(path, file, accountId);
  cache.set(path, copy);
  // The failure may have been a lack of memory, so it is not cached.
  copy.then((prepared) => prepared ?? cache.delete(path));
  const [oldest] = cache.keys();
  if (cache.size > MAX_CACHED && oldest !== undefined) cache.delete(oldest);
  return copy;
}
