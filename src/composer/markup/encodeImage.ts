export interface Size {
  width: number;
  height: number;
}

/** Some phones draw nothing on a canvas with more pixels. */
const maxPixels = 4096 * 4096;

/** Returns the size of the image, scaled down to the pixel limit of a canvas. */
export function getCanvasSize({ width, height }: Size): Size {
  const scale = Math.min(1, Math.sqrt(maxPixels / (width * height)));
  return { width: Math.floor(width * scale), height: Math.floor(height * scale) };
}

/**
 * Returns the factor by which to scale an image that is too large. The file size shrinks more
 * slowly than the pixel count, so the factor includes a margin.
 */
export const nextScale = (bytes: number, maxBytes: number): number =>
  Math.min(0.9, Math.sqrt(maxBytes / bytes) * 0.95);

const encode = (canvas: HTMLCanvasElement) =>
  new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'));

function shrink(canvas: HTMLCanvasElement, scale: number): HTMLCanvasElement {
  const smaller = document.createElement('canvas');
  smaller.width = Math.max(1, Math.round(canvas.width * scale));
  smaller.height = Math.max(1, Math.round(canvas.height * scale));
  const context = smaller.getContext('2d');
  if (context) {
    context.imageSmoothingQuality = 'high';
    context.drawImage(canvas, 0, 0, smaller.width, smaller.height);
  }
  return smaller;
}

/**
 * Encodes the canvas as PNG and scales it down until it is within the size limit. Returns null if
 * the browser cannot encode it.
 */
export async function encodeImage(
  canvas: HTMLCanvasElement,
  maxBytes: number,
): Promise<Blob | null> {
  let scale = 1;
  let image = await encode(canvas);
  while (image && image.size > maxBytes) {
    scale *= nextScale(image.size, maxBytes);
    image = await encode(shrink(canvas, scale));
  }
  return image;
}
