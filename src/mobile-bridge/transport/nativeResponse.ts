import type { NativeResponse } from '../nativePlatform';

const STATUSES_WITHOUT_BODY = [204, 205, 304];
/** These headers describe the transferred bytes. The native code has already decoded them. */
const TRANSPORT_HEADERS = ['content-encoding', 'content-length', 'transfer-encoding', 'set-cookie'];

export function toResponse({ status, headers, body }: NativeResponse): Response {
  const visibleHeaders = Object.entries(headers).filter(
    ([name]) => !TRANSPORT_HEADERS.includes(name),
  );
  const isValidStatus = status >= 200 && status <= 599;
  return new Response(STATUSES_WITHOUT_BODY.includes(status) ? null : body, {
    status: isValidStatus ? status : 502,
    headers: visibleHeaders,
  });
}

/** Returns an empty object if the JSON is not an object. Throws if the body is not JSON. */
export function parseJsonBody({ body }: Pick<NativeResponse, 'body'>): Record<string, unknown> {
  const value: unknown = JSON.parse(new TextDecoder().decode(body) || '{}');
  return typeof value === 'object' && value !== null ? (value as Record<string, unknown>) : {};
}

/** True for redirects and for responses from another server. */
export function isForbiddenRedirect(status: number, url: string | null, origin: string): boolean {
  if (status >= 300 && status <= 399 && status !== 304) return true;
  return Boolean(url) && (!URL.canParse(url ?? '') || new URL(url ?? '').origin !== origin);
}
