import { cloudOrigins } from '../../engine/client/addresses';

const settingsPath = '/app';
const settingsHash = '#s=settings';

/**
 * Returns the URL of the Telegram settings in the cloud. Other URLs are ignored for security
 * reasons. Returns null in a build without a cloud.
 */
export function telegramSettingsUrl(candidate?: unknown): string | null {
  const origins = cloudOrigins();
  const [main] = origins;
  if (!main) return null;
  const url = typeof candidate === 'string' && URL.canParse(candidate) && new URL(candidate);
  const isSettingsPage =
    url &&
    origins.includes(url.origin) &&
    url.href === `${url.origin}${settingsPath}${settingsHash}`;
  return `${isSettingsPage ? url.origin : main}${settingsPath}${settingsHash}`;
}
