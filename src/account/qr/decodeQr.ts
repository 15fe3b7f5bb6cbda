import type { Image as Pixels } from 'qr/decode.js';

/** The longest side to which a frame of the camera is made smaller before it is read. */
const QR_SCAN_FRAME_SIDE = 720;
/** Those of a photo: a code that is too fine for one may be read at the other. */
const PHOTO_SIDES = [1600, 800];
const PHOTO_TIME_MS = 500;

/** It takes its time to load, and browsers with a reader of their own need it for few photos. */
const loadReader = () => import('qr/decode.js');
export type ReadQr = Awaited<ReturnType<typeof loadReader>>['default'];

/** Never makes a picture larger. */
export function fitWithin(width: number, height: number, side: number) {
  if (!(width > 0 && height > 0)) return { width: 0, height: 0 };
  const scale = Math.min(1, side / Math.max(width, height));
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return { width: scaled(width), height: scaled(height) };
}

/** The text of the code in the picture, also of a white one on black; null when there is none. */
export function decodeQrRgba(read: ReadQr, image: Pixels, timeLimit?: number): string | null {
  const { width, height, data } = image;
  if (!width || !height || data.length < width * height * 4) return null;
  try {
    return read(image, { format: 'RGBA', timeLimit }) || null;
  } catch {
    // It throws where it finds nothing.
    return null;
  }
}

const sizeOf = (source: HTMLVideoElement | HTMLImageElement | ImageBitmap) => {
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
  const { width, height } = fitWithin(...sizeOf(source), side);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!context || !width) return { width: 0, height: 0, data: new Uint8ClampedArray() };
  Object.assign(canvas, { width, height });
  context.drawImage(source, 0, 0, width, height);
  return context.getImageData(0, 0, width, height);
}

/** What the camera shows right now, read on one canvas for all frames. */
export async function createFrameReader(): Promise<(video: HTMLVideoElement) => string | null> {
  const { default: read } = await loadReader();
  const canvas = document.createElement('canvas');
  return (video) => decodeQrRgba(read, readPixels(video, QR_SCAN_FRAME_SIDE, canvas));
}

/** Phones store a photo as the sensor stood, and write beside it how it was held. */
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

/** The text of the code in a photo; null when there is none. Rejects for what is no picture. */
export async function decodeQrImage(file: File): Promise<string | null> {
  const photo = await openPhoto(file);
  const found = await createQrDetector()?.(photo);
  if (found) return found;
  const { default: read } = await loadReader();
  const canvas = document.createElement('canvas');
  for (const side of PHOTO_SIDES) {
    const text = decodeQrRgba(read, readPixels(photo, side, canvas), PHOTO_TIME_MS);
    if (text) return text;
  }
  return null;
}

type Detector = new (options: {
  formats: string[];
}) => { detect(source: ImageBitmapSource): Promise<{ rawValue: string }[]> };

/** The browser's own reader, where it has one. */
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
