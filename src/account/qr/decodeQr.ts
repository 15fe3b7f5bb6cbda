import type { Image as Pixels } from 'qr/decode.js';

/** Camera frames are scaled down to this length of their longer side, in pixels. */
const QR_SCAN_FRAME_SIDE = 720;
/**
 * Photos are scaled down to these lengths, one after the other. A code that cannot be read at one
 * size may be readable at the other.
 */
const PHOTO_SIDES = [1600, 800];
const PHOTO_TIMEOUT_MS = 500;

/**
 * Loaded on demand: the decoder is large, and browsers with their own QR reader need it only for
 * some photos.
 */
const loadDecoder = () => import('qr/decode.js');
export type ReadQr = Awaited<ReturnType<typeof loadDecoder>>['default'];

/**
 * Returns the size that fits within `side` and keeps the proportions. Small images are not
 * enlarged.
 */
export function fitWithin(width: number, height: number, side: number) {
  if (!(width > 0 && height > 0)) return { width: 0, height: 0 };
  const scale = Math.min(1, side / Math.max(width, height));
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: scaled(width), height: scaled(height) };
}

/** Returns the text of the QR code, also of an inverted one, or null if there is none. */
export function decodeQrRgba(read: ReadQr, image: Pixels, timeLimit?: number): string | null {
  const { width, height, data } = image;
  if (!width || !height || data.length < width * height * 4) return null;
  try {
    return read(image, { format: 'RGBA', timeLimit }) || null;
  } catch {
    // The decoder throws if it finds no code.
    return null;
  }
}

const getSize = (source: HTMLVideoElement | HTMLImageElement | ImageBitmap) => {
  if (source instanceof HTMLVideoElement) return [source.videoWidth, source.videoHeight] as const;
  return source instanceof HTMLImageElement
    ? ([source.naturalWidth, source.naturalHeight] as const)
    : ([source.width, source.height] as const);
};

function readPixels(
  source: HTMLVideoElement | HTMLImageElement | ImageBitmap,
  side: number,
  canvas: HTMLCanvasElement,
): Pixels {
  const { width, height } = fitWithin(...getSize(source), side);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context || !width) return { width: 0, height: 0, data: new Uint8ClampedArray() };
  Object.assign(canvas, { width, height });
  context.drawImage(source, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** Creates a function that reads the current camera frame. It reuses one canvas. */
export async function createFrameReader(): Promise<(video: HTMLVideoElement) => string | null> {
  const { default: read } = await loadDecoder();
  const canvas = document.createElement('canvas');
  return (video) => decodeQrRgba(read, readPixels(video, QR_SCAN_FRAME_SIDE, canvas));
}

/** Phones store photos unrotated, with the orientation in the metadata. */
async function openPhoto(file: File): Promise<HTMLImageElement | ImageBitmap> {
  try {
    return await createImageBitmap(file, { imageOrientation: 'from-image' });
  } catch {
    const image = new Image();
    const address = URL.createObjectURL(file);
    try {
      image.src = address;
      await image.decode();
      return image;
    } finally {
      URL.revokeObjectURL(address);
    }
  }
}

/**
 * Returns the text of the QR code in a photo, or null if there is none. Rejects if the file is
 * not an image.
 */
export async function decodeQrImage(file: File): Promise<string | null> {
  const photo = await openPhoto(file);
  const found = await createQrDetector()?.(photo);
  if (found) return found;
  const { default: read } = await loadDecoder();
  const canvas = document.createElement('canvas');
  for (const side of PHOTO_SIDES) {
    const text = decodeQrRgba(read, readPixels(photo, side, canvas), PHOTO_TIMEOUT_MS);
    if (text) return text;
  }
  return null;
}

type Detector = new (options: {
  formats: string[];
}) => { detect(source: ImageBitmapSource): Promise<{ rawValue: string }[]> };

/** Uses the browser's own QR reader. Returns null if it has none. */
export function createQrDetector(): ((source: ImageBitmapSource) => Promise<string | null>) | null {
  const { BarcodeDetector } = window as { BarcodeDetector?: Detector };
  if (!BarcodeDetector) return null;
  try {
    const detector = new BarcodeDetector({ formats: ['qr_code'] });
    return async (source) => {
      const codes = await detector.detect(source).catch(() => []);
      return codes.find(({ rawValue }) => rawValue)?.rawValue ?? null;
    };
  } catch {
    return null;
  }
}
