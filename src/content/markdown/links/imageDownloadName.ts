/**
 * Builds a download name from the alt text or else the last path segment, replaces characters such
 * as slashes and colons, and makes sure that an image extension ends it.
 */
const imageExtension = /\.(?:png|jpe?g|gif|webp|avif|svg|bmp)$/i;

function lastSegment(address: string): string {
  try {
    // The base lets relative addresses such as `/files/a.png` parse; only the path of the result
    // is read.
    const { pathname } = new URL(address, 'https://image.invalid/');
    return decodeURIComponent(pathname.slice(pathname.lastIndexOf('/') + 1));
  } catch {
    return '';
  }
}

/** Returns the file name for downloading an image of a message. */
export function imageDownloadName(alt: string, address: string): string {
  const baseName = alt || lastSegment(address) || 'image';
  const name =
    baseName
      .replace(/[\\/:*?"<>|\n\r]+/g, '_')
      .trim()
      .slice(0, 120) || 'image';
  return imageExtension.test(name) ? name : `${name}.png`;
}
