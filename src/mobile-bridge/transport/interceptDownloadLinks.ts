import { getApiPath } from './getApiPath';

function saveFile(bytes: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(bytes);
  link.download = name;
  link.click();
  // The browser may still read a large file long after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 30_000);
}

/**
 * Downloads the engine's files from the paired server. The browser would request them from the
 * app's own address.
 */
export function interceptDownloadLinks(fetchFromServer: typeof fetch, onFailure: () => void): void {
  async function download(path: string, name: string): Promise<void> {
    const response = await fetchFromServer(path, { headers: { accept: '*/*' } });
    if (response.ok) saveFile(await response.blob(), name);
    else onFailure();
  }

  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    const path = link?.href ? getApiPath(link.href) : null;
    if (!link || path === null || event.defaultPrevented) return;
    event.preventDefault();
    download(path, link.download || 'tolva-file').catch(onFailure);
  });
}
