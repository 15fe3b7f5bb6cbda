export interface Size {
  width: number;
  height: number;
}

/** Some phones draw nothing at all on a surface with more pixels than this. */
const mostPixels = 4096 * 4096;

/** The picture's own size, unless that is more than a surface can have. */
export function surfaceSize({ width, height }: Size): Size {
  const scale = Math.min(1, Math.sqrt(mostPixels / (width * height)));
  return { width: Math.floor(width * scale), height: Math.floor(height * scale) };
}

/** By how much a picture has to shrink, given the bytes that it has now; its detail shrinks less. */
export const nextScale = (bytes: number, mostBytes: number): number =>
  Math.min(0.9, Math.sqrt(mostBytes / bytes) * 0.95);

const encode = (surface: HTMLCanvasElement) =>
  new Promise<Blob | null>((resolve) => surface.toBlob(resolve, 'image/png'));

function shrink(surface: HTMLCanvasElement, scale: number): HTMLCanvasElement {
  const smaller = document.createElement('canvas');
  smaller.width = Math.max(1, Math.round(surface.width * scale));
  smaller.height = Math.max(1, Math.round(surface.height * scale));
  const context = smaller.getContext('2d');
  if (context) {
    context.imageSmoothingQuality = 'high';
    context.drawImage(surface, 0, 0, smaller.width, smaller.height);
  }
  return smaller;
}

/** The surface as PNG, made smaller until it keeps to the limit. Null when the browser gives none. */
export async function encodePicture(
  surface: HTMLCanvasElement,
  mostBytes: number,
): Promise<Blob | null> {
  let scale = 1;
  let picture = await encode(surface);
  while (picture && picture.size > mostBytes) {
    scale *= nextScale(picture.size, mostBytes);
    picture = await encode(shrink(surface, scale));
  }
  return picture;
}
