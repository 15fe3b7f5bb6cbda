import { apiPathOf } from './apiPath';

type Shown = HTMLImageElement | HTMLMediaElement;

/**
 * The browser itself asks for pictures and recordings, past `fetch` and at the page's own origin.
 * Those that the engine holds are fetched instead, and shown from the page's memory.
 */
export function leadPicturesToServer(fetchFromServer: typeof fetch): void {
  const wanted = new WeakMap<Shown, string>();

  async function load(element: Shown, path: string, show: (address: string) => void) {
    const answer = await fetchFromServer(path, { headers: { accept: '*/*' } }).catch(() => null);
    const bytes = answer?.ok ? await answer.blob() : null;
    if (wanted.get(element) !== path) return;
    if (!bytes) {
      wanted.delete(element);
      element.dispatchEvent(new Event('error'));
      return;
    }
    const address = URL.createObjectURL(bytes);
    const free = () => URL.revokeObjectURL(address);
    // A recording is read until it is played for the last time.
    if (element instanceof HTMLImageElement) {
      for (const end of ['load', 'error']) element.addEventListener(end, free, { once: true });
    }
    show(address);
  }

  function lead(element: Shown, value: string, show: (address: string) => void): void {
    const path = apiPathOf(value);
    if (path === null) {
      wanted.delete(element);
      show(value);
    } else if (wanted.get(element) !== path) {
      wanted.set(element, path);
      void load(element, path, show);
    }
  }

  for (const { prototype } of [HTMLImageElement, HTMLMediaElement]) {
    const source = Object.getOwnPropertyDescriptor(prototype, 'src');
    const setAttribute = prototype.setAttribute;
    Object.defineProperty(prototype, 'src', {
      ...source,
      set(this: Shown, value: unknown) {
        lead(this, String(value), (address) => source?.set?.call(this, address));
      },
    });
    prototype.setAttribute = function (this: Shown, name: string, value: string) {
      const set = (text: string) => setAttribute.call(this, name, text);
      if (name.toLowerCase() === 'src') lead(this, String(value), set);
      else set(value);
    };
  }
}
