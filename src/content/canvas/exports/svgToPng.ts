/**
 * The maximum width and height of the image in pixels. Browsers fail to create a PNG from a
 * canvas that is too large.
 */
const maxSide = 8000;
const scale = 2;

const getScaledSide = (naturalSize: number, defaultSize: number) =>
  Math.min(maxSide, scale * Math.max(1, naturalSize || defaultSize));

async function loadImage(url: string): Promise<HTMLImageElement> {
  const image = new Image();
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error('svg'));
    image.src = url;
  });
  return image;
}

/** Renders an SVG at twice its size and returns the PNG as a data URL. */
export async function svgToPng(svg: string, background = '#ffffff'): Promise<string> {
  const text = svg.includes('xmlns=')
    ? svg
    : svg.replace(/<svg/i, (tag) => `${tag} xmlns="http://www.w3.org/2000/svg"`);
  const url = URL.createObjectURL(new Blob([text], { type: 'image/svg+xml;charset=utf-8' }));
  try {
    const image = await loadImage(url);
    const canvas = document.createElement('canvas');
    canvas.width = getScaledSide(image.naturalWidth, 800);
    canvas.height = getScaledSide(image.naturalHeight, 600);
    const context = canvas.getContext('2d');
    if (!context) throw new Error('canvas');
    context.fillStyle = background;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/png');
  } finally {
    URL.revokeObjectURL(url);
  }
}
