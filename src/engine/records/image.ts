const dataImage = /^data:image\/(png|jpeg|jpg|gif|webp);base64,/i;
const notBase64 = /[^a-z0-9+/=\s]/i;

/**
 * Returns the address of an image if the page may show it: it has to be embedded, created by this
 * page or served by the engine.
 */
export function safeImageSrc(
  value: unknown,
  pageOrigin: string = window.location.origin,
): string | null {
  if (typeof value !== 'string') return null;
  const source = value.trim();
  if (source === '') return null;
  const prefix = dataImage.exec(source);
  if (prefix) return notBase64.test(source.slice(prefix[0].length)) ? null : source;
  try {
    if (/^blob:/i.test(source)) {
      return new URL(source.slice('blob:'.length)).origin === pageOrigin ? source : null;
    }
    const url = new URL(source, pageOrigin);
    const isServedByEngine = url.origin === pageOrigin && url.pathname.startsWith('/api/');
    return isServedByEngine ? url.pathname + url.search : null;
  } catch {
    return null;
  }
}
