const dataImage = /^data:image\/(png|jpeg|jpg|gif|webp);base64,/i;
const notBase64 = /[^a-z0-9+/=\s]/i;

/** The source of an image that may be loaded: embedded, made by this page or held by the engine. */
export function safeImageSrc(
  value: unknown,
  pageOrigin: string = window.location.origin,
): string | null {
  if (typeof value !== 'string') return null;
  const source = value.trim();
  if (source === '') return null;
  const head = dataImage.exec(source);
  if (head) return notBase64.test(source.slice(head[0].length)) ? null : source;
  try {
    if (/^blob:/i.test(source)) {
      return new URL(source.slice('blob:'.length)).origin === pageOrigin ? source : null;
    }
    const url = new URL(source, pageOrigin);
    const isHeldByEngine = url.origin === pageOrigin && url.pathname.startsWith('/api/');
    return isHeldByEngine ? url.pathname + url.search : null;
  } catch {
    return null;
  }
}
