import { cloudOrigins } from '../../engine/client/addresses';

const page = '/app';
const place = '#s=settings';

/**
 * The page with the Telegram settings in the account's cabinet. Another address than that is never
 * taken, whoever names it. Null when this build has no cloud.
 */
export function telegramSettingsUrl(candidate?: unknown): string | null {
  const origins = cloudOrigins();
  const [main] = origins;
  if (!main) return null;
  const url = typeof candidate === 'string' && URL.canParse(candidate) && new URL(candidate);
  const isCabinet =
    url && origins.includes(url.origin) && url.href === `${url.origin}${page}${place}`;
  return `${isCabinet ? url.origin : main}${page}${place}`;
}
