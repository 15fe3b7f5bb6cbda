import { cloudOrigins, publicOrigin } from '../../engine/client/addresses';

const LINK_CODE = /^[A-Za-z0-9_-]{4,64}$/;
export const isLinkCode = (value: unknown): value is string =>
  typeof value === 'string' && LINK_CODE.test(value);

/** The address, if it leads to Telegram or to Tolva. */
export function allowedLinkUrl(value: unknown): string | undefined {
  if (typeof value !== 'string' || !URL.canParse(value)) return;
  const url = new URL(value);
  if (url.origin === window.location.origin) return url.href;
  const isOurs = cloudOrigins().some((origin) =>
    `.${url.hostname}`.endsWith(`.${new URL(origin).hostname}`),
  );
  return url.protocol === 'https:' && (isOurs || url.hostname === 't.me') ? url.href : undefined;
}

/** The page on which an account takes the code; the engine's own proposal if it really brings it. */
export function linkUrl(code: string, proposed?: unknown): string {
  const url = allowedLinkUrl(proposed);
  if (url && new URL(url).searchParams.get('tmaLinkCode') === code) return url;
  return `${publicOrigin()}/?tmaLinkCode=${encodeURIComponent(code)}`;
}
