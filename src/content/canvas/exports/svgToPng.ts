/** In pixels. */
const longestSide = 8000;
const scale = 2;

const side = (natural: number, otherwise: number) =>
  Math.min(longestSide, scale * Math.max(1, natural || otherwise));

async function loadImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  await new Promise((resolve, reject) => {
    image.onload = resolve;
    image.onerror = () => reject(new Error('svg'));
    image.src = address;
  });
  return image;
}

/** A drawing as a picture of twice its size, as a data URL. */
export async function svgToPng(svg: string, background = '#ffffff'): Promise<string> {
  const text = svg.includes('xmlns=')
    ? svg
    : svg.replace(/<svg/i, (tag) => `${tag} xmlns="http://www.w3.org/2000/svg"`);
  const address = URL.createObjectURL(new Blob([text], { type: 'image/svg+xml;charset=utf-8' }));
  try {
    const image = await loadImage(address);
    const canvas = document.createElement('canvas');
    canvas.width = side(image.naturalWidth, 800);
    canvas.height = side(image.naturalHeight, 600);
    const paper = canvas.getContext('2d');
    if (!paper) throw new Error('canvas');
    paper.fillStyle = background;
    paper.fillRect(0, 0, canvas.width, canvas.height);
    paper.drawImage(image, 0, 0, canvas.width, canvas.height);
    return canvas.toDataURL('image/png');
  } finally {
    URL.revokeObjectURL(address);
  }
}
