const imageEnding = /\.(?:png|jpe?g|gif|webp|avif|svg|bmp)$/i;

function lastSegment(address: string): string {
  try {
    const { pathname } = new URL(address, 'https://image.invalid/');
    return decodeURIComponent(pathname.slice(pathname.lastIndexOf('/') + 1));
  } catch {
    return '';
  }
}

/** The name under which an image of a message is saved. */
export function imageDownloadName(alt: string, address: string): string {
  const wanted = alt || lastSegment(address) || 'image';
  const name =
    wanted
      .replace(/[\\/:*?"<>|\n\r]+/g, '_')
      .trim()
      .slice(0, 120) || 'image';
  return imageEnding.test(name) ? name : `${name}.png`;
}
