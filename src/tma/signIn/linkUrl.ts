import { cloudOrigins, publicOrigin } from '../../engine/client/addresses';

const LINK_CODE = /^[A-Za-z0-9_-]{4,64}$/;
export const isLinkCode = (value: unknown): value is string =>
  typeof value === 'string' && LINK_CODE.test(value);

/**
 * Returns the URL if it leads to Telegram or Tolva. Other URLs could send the link code to a
 * foreign site.
 */
export function parseLinkUrl(value: unknown): string | undefined {
  if (typeof value !== 'string' || !URL.canParse(value)) return;
  const url = new URL(value);
  if (url.origin === window.location.origin) return url.href;
  const isTolva = cloudOrigins().some((origin) =>
    `.${url.hostname}`.endsWith(`.${new URL(origin).hostname}`),
  );
  return url.protocol === 'https:' && (isTolva || url.hostname === 't.me') ? url.href : undefined;
}

/**
 * Returns the URL of the page that accepts the link code. The URL that the engine proposes is
 * used only if it contains the code.
 */
export function createLinkUrl(code: string, proposed?: unknown): string {
  const url = parseLinkUrl(proposed);
  if (url && new URL(url).searchParams.get('tmaLinkCode') === code) return url;
  return `${publicOrigin()}/?tmaLinkCode=${encodeURIComponent(code)}`;
}
