import { onCloudHost } from '../../engine/client/addresses';
import { isDesktopShell } from '../../shell/device/probe';

export const DESKTOP_DOWNLOAD_PATH = '/download';

/**
 * Returns true if the page comes from the cloud and runs in a normal browser. Such a page cannot
 * start programs on the user's computer.
 */
export function isConnectorCloudSurface(page: Window = window): boolean {
  const requested = new URLSearchParams(page.location.search).get('surface');
  if (requested === 'cloud' || requested === 'desktop') return requested === 'cloud';
  return onCloudHost(page.location) && !isDesktopShell(page);
}
