import { onCloudHost } from '../../engine/client/addresses';
import { isDesktopShell } from '../../shell/device/probe';

export const DESKTOP_DOWNLOAD_PATH = '/download';

/** Programs on this computer are out of reach of a page that comes from the cloud. */
export function isConnectorCloudSurface(page: Window = window): boolean {
  const asked = new URLSearchParams(page.location.search).get('surface');
  if (asked === 'cloud' || asked === 'desktop') return asked === 'cloud';
  return onCloudHost(page.location) && !isDesktopShell(page);
}
