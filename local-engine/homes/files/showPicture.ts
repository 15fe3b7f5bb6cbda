import { readFile } from 'node:fs/promises';
import type { StoredFile } from './files';

export interface Picture {
  image: Uint8Array;
  mediaType: string;
}

/** No maker looks closer, and some refuse larger ones once there are many. */
const LONGEST_SIDE = 2000;
/** What a picture takes of a request at most. */
export const MOST_SHOWN_BYTES = 1.5 * 1024 * 1024;
/** A photo of a phone has up to 110 million; what claims to have more is no photo. */
const MOST_PIXELS = 150_000_000;
const known = /^image\/(png|jpe?g|gif|webp)$/;

const MOST_KEPT = 16;
/** Each request shows the pictures of the conversation again. */
const kept = new Map<string, Promise<Picture | null>>();

async function makeCopy(path: string, { bytes, mime }: StoredFile): Promise<Picture | null> {
  const original = async () =>
    known.test(mime) && bytes <= MOST_SHOWN_BYTES
      ? { image: await readFile(path), mediaType: mime }
      : null;
  try {
    const { default: sharp } = await import('sharp');
    const picture = sharp(path, { limitInputPixels: MOST_PIXELS });
    const { width, height, format } = await picture.metadata();
    // Whatever it calls itself, a drawing can be written so that it takes hours.
    if (format === 'svg') return null;
    const whole = Math.max(width, height) <= LONGEST_SIDE && (await original());
    if (whole) return whole;
    const image = await picture
      // Phones lie on their side, and note it in the file.
      .rotate()
      .resize({
        width: LONGEST_SIDE,
        height: LONGEST_SIDE,
        fit: 'inside',
        withoutEnlargement: true,
      })
      .flatten({ background: '#fff' })
      .jpeg({ quality: 82 })
      .toBuffer();
    return { image, mediaType: 'image/jpeg' };
  } catch {
    // The model may know more of pictures.
    return original().catch(() => null);
  }
}

/** A picture as every maker takes it: the file itself where it is small, else a smaller copy, always the
 * same. Nothing where there is no picture to see. */
export function showPicture(path: string, file: StoredFile): Promise<Picture | null> {
  const known = kept.get(path);
  if (known) return known;
  const copy = makeCopy(path, file);
  kept.set(path, copy);
  // What failed may have wanted memory that is free the next time.
  copy.then((picture) => picture ?? kept.delete(path));
  const [oldest] = kept.keys();
  if (kept.size > MOST_KEPT && oldest !== undefined) kept.delete(oldest);
  return copy;
}
