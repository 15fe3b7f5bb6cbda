import { apiPathOf } from './apiPath';

function save(bytes: Blob, name: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(bytes);
  link.download = name;
  link.click();
  // A big file is still being read long after the click.
  setTimeout(() => URL.revokeObjectURL(link.href), 30_000);
}

/** The browser would look for the engine's files behind links among those of the app. */
export function leadLinksToServer(fetchFromServer: typeof fetch, onFailure: () => void): void {
  async function load(path: string, name: string): Promise<void> {
    const answer = await fetchFromServer(path, { headers: { accept: '*/*' } });
    if (answer.ok) save(await answer.blob(), name);
    else onFailure();
  }

  document.addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a') : null;
    const path = link?.href ? apiPathOf(link.href) : null;
    if (!link || path === null || event.defaultPrevented) return;
    event.preventDefault();
    load(path, link.download || 'tolva-file').catch(onFailure);
  });
}
