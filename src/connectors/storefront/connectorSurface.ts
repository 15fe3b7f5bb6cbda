import { onCloudHost } from '../../engine/client/addresses';
import { isDesktopShell } from '../../shell/device/probe';

export const DESKTOP_DOWNLOAD_PATH = '/download';

/**
 * Returns true if a cloud host serves the page in a browser. Such a page cannot start programs on
 * the user's computer.
 */
export function isConnectorCloudSurface(page: Window = window): boolean {
  const requested = new URLSearchParams(page.location.search).get('surface');
  if (requested === 'cloud' || requested === 'desktop') return requested === 'cloud';
  return onCloudHost(page.location) && !isDesktopShell(page);
}
