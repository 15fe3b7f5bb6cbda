import { getApiPath } from './getApiPath';

type MediaElement = HTMLImageElement | HTMLMediaElement;

/**
 * Loads the engine's images, audio and video from the paired server and shows them as object
 * URLs. The browser requests media without `fetch` and would use the page's own origin.
 */
export function interceptMediaSources(fetchFromServer: typeof fetch): void {
  const requestedPaths = new WeakMap<MediaElement, string>();

  async function load(element: MediaElement, path: string, applyUrl: (address: string) => void) {
    const response = await fetchFromServer(path, { headers: { accept: '*/*' } }).catch(() => null);
    const bytes = response?.ok ? await response.blob() : null;
    if (requestedPaths.get(element) !== path) return;
    if (!bytes) {
      requestedPaths.delete(element);
      element.dispatchEvent(new Event('error'));
      return;
    }
    const address = URL.createObjectURL(bytes);
    const revoke = () => URL.revokeObjectURL(address);
    // Frees the memory of an image once it is displayed. Audio and video keep their URL, because
    // the browser reads it again for each playback.
    if (element instanceof HTMLImageElement) {
      for (const eventName of ['load', 'error'])
        element.addEventListener(eventName, revoke, { once: true });
    }
    applyUrl(address);
  }

  function setSource(
    element: MediaElement,
    value: string,
    applyUrl: (address: string) => void,
  ): void {
    const path = getApiPath(value);
    if (path === null) {
      requestedPaths.delete(element);
      applyUrl(value);
    } else if (requestedPaths.get(element) !== path) {
      requestedPaths.set(element, path);
      void load(element, path, applyUrl);
    }
  }

  for (const { prototype } of [HTMLImageElement, HTMLMediaElement]) {
    const source = Object.getOwnPropertyDescriptor(prototype, 'src');
    const setAttribute = prototype.setAttribute;
    Object.defineProperty(prototype, 'src', {
      ...source,
      set(this: MediaElement, value: unknown) {
        setSource(this, String(value), (address) => source?.set?.call(this, address));
      },
    });
    prototype.setAttribute = function (this: MediaElement, name: string, value: string) {
      const set = (text: string) => setAttribute.call(this, name, text);
      if (name.toLowerCase() === 'src') setSource(this, String(value), set);
      else set(value);
    };
  }
}
