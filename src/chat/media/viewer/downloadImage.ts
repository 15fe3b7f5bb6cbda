import { imageDownloadName } from '../../../content/markdown/links/imageDownloadName';
import { pressLink, saveBlob } from '../../../content/saveFile';

/** Saves a shown picture; when that fails, the browser opens it. */
export async function downloadImage(address: string, alt: string): Promise<void> {
  const name = imageDownloadName(alt, address);
  try {
    // What the page holds already needs no request, and its policy allows none.
    if (/^(?:blob|data):/i.test(address)) return pressLink(address, name);
    const response = await fetch(address, { credentials: 'same-origin' });
    if (!response.ok) throw new Error(`HTTP ${response.status}`);
    saveBlob(await response.blob(), name);
  } catch {
    pressLink(address, name, '_blank');
  }
}
