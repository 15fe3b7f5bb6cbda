import { cloudOrigins } from '../../engine/client/addresses';

const settingsPath = '/app';
const settingsHash = '#s=settings';

/**
 * Returns the URL of the Telegram settings in the cloud, or null in a build without a cloud.
 * `candidate` is only used if it is one of the known addresses of these settings, because it
 * comes from outside.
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
