import { imageDownloadName } from '../../../content/markdown/links/imageDownloadName';
import { clickDownloadLink, saveBlob } from '../../../content/saveFile';

/** Downloads a displayed image. If that fails, the browser opens it in a new tab. */
export async function downloadImage(url: string, alt: string): Promise<void> {
  const name = imageDownloadName(alt, url);
  try {
    // Blob and data URLs need no request, and the page's security policy does not allow one.
    if (/^(?:blob|data):/i.test(url)) return clickDownloadLink(url, name);
    const response = await fetch(url, { credentials: 'same-origin' });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    saveBlob(await response.blob(), name);
  } catch {
    clickDownloadLink(url, name, '_blank');
  }
}
