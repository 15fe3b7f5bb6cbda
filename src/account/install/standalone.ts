import { hasInstallers } from '../../shell/device/installer';
import { probeDevice } from '../../shell/device/probe';

let wasInstalled = false;
window.addEventListener('appinstalled', () => {
  wasInstalled = true;
});
// The page offers the apps itself, so the browser's install prompt would be a second offer.
window.addEventListener('beforeinstallprompt', (event) => {
  if (hasInstallers()) event.preventDefault();
});

/** Whether the page runs as an installed app or has just been installed. */
export const isStandaloneApp = (): boolean => wasInstalled || probeDevice().displayStandalone;

export function detectBrowserKind(
  userAgent = navigator.userAgent,
  touchPoints = navigator.maxTouchPoints,
): 'ios' | 'other' {
  const isIos = /iphone|ipad|ipod/i.test(userAgent);
  // Newer iPads identify as Macs.
  return isIos || (/macintosh/i.test(userAgent) && touchPoints > 1) ? 'ios' : 'other';
}
