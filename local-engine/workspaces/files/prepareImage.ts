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
/** Formats that every model provider accepts. */
const acceptedFormats = ['png', 'jpeg'];
/** Matches errors about the content of a file. Others may have been a lack of memory. */
const damagePattern = /unsupported image format|corrupt|VipsJpeg|vipspng|webp|gifload/i;

/** How an image is sent: as the smaller copy, or as the file itself if there is no copy. */
interface Conversion {
  mediaType: string;
  copy?: Uint8Array;
}

const MB = 1024 * 1024;
/** Enough for the images of several conversations. */
const CACHE_SIZE = 48 * MB;
/** The assumed size of an entry without a copy. */
const ENTRY_SIZE = 1000;
/**
 * The results by path, with their size in bytes. They are cached, because each model request
 * contains all images of the conversation again.
 */
const cache = new Map<string, { result: Promise<Conversion | 'damaged' | null>; size: number }>();

/**
 * Node scales images on the same few threads that read files and compress responses. A message
 * with many photos must not occupy all of them.
 */
const conversions = new FairQueue();

async function convertImage(
  path: string,
  { bytes, mime }: StoredFile,
  accountId: string,
): Promise<Conversion | 'damaged' | null> {
  try {
    const { default: sharp } = await import('sharp');
    const limits = { limitInputPixels: MAX_SOURCE_PIXELS };
    /** Decodes the whole file, which fails if a part of it is missing. */
    const isIntact = () =>
      sharp(path, limits)
        .resize(8, 8, { fit: 'fill' })
        .toBuffer()
        .then(
          () => true,
          () => false,
        );
    // Shows as much of a damaged file as there is.
    const source = sharp(path, { ...limits, failOn: 'none' });
    const { width, height, format, space } = await source.metadata();
    // Rejects SVG images, whatever type the file claims to have: an SVG can be written so that
    // rendering it takes hours.
    if (format === 'svg') return null;
    const isSmall = Math.max(width, height) <= MAX_SIDE && bytes <= MAX_IMAGE_BYTES;
    const isAccepted = acceptedFormats.includes(format) && space !== 'cmyk';
    if (isSmall && isAccepted && (await conversions.run(accountId, isIntact))) {
      return { mediaType: `image/${format}` };
    }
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
    const copy = await conversions.run(accountId, () => scaled.toBuffer());
    return { mediaType: 'image/jpeg', copy };
  } catch (error) {
    if (!supportedTypes.test(mime)) return null;
    if (damagePattern.test(String(error))) return 'damaged';
    // Sends the original file if it cannot be converted here. The model may still be able to read
    // it.
    return bytes <= MAX_IMAGE_BYTES ? { mediaType: mime } : null;
  }
}

function removeOldest(): void {
  let total = [...cache.values()].reduce((sum, { size }) => sum + size, 0);
  for (const [path, { size }] of cache) {
    if (total <= CACHE_SIZE) return;
    cache.delete(path);
    total -= size;
  }
}

function findConversion(path: string, file: StoredFile, accountId: string) {
  const known = cache.get(path);
  const entry = known ?? { result: convertImage(path, file, accountId), size: ENTRY_SIZE };
  // The entry moves to the end, because the oldest ones are removed first.
  cache.delete(path);
  cache.set(path, entry);
  if (known) return known.result;
  return entry.result.then((conversion) => {
    // The failure may have been a lack of memory, so it is not cached.
    if (conversion === null) cache.delete(path);
    else if (conversion !== 'damaged') entry.size += conversion.copy?.length ?? 0;
    removeOldest();
    return conversion;
  });
}

/**
 * Returns an image in a form that every model provider accepts: the original file if it is small
 * enough, else a smaller JPEG. The same file always gives the same result. Returns null if there
 * is no image to show, as for a format that cannot be read here.
 */
export async function prepareImage(
  path: string,
  file: StoredFile,
  accountId: string,
): Promise<PreparedImage | 'damaged' | null> {
  const conversion = await findConversion(path, file, accountId);
  if (conversion === null || conversion === 'damaged') return conversion;
  const { mediaType, copy } = conversion;
  const image = copy ?? (await readFile(path).catch(() => null));
  return image && { image, mediaType };
}
