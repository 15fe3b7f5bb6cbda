import { hasInstallers } from '../../shell/device/installer';
import { probeDevice } from '../../shell/device/probe';

let wasInstalled = false;
window.addEventListener('appinstalled', () => {
  wasInstalled = true;
});
// The page makes its own offer, so the browser's would be a second one.
window.addEventListener('beforeinstallprompt', (event) => {
  if (hasInstallers()) event.preventDefault();
});

/** Whether this is the app on the home screen, or has just become one. */
export const isStandaloneApp = (): boolean => wasInstalled || probeDevice().displayStandalone;

export function detectBrowserKind(
  userAgent = navigator.userAgent,
  touchPoints = navigator.maxTouchPoints,
): 'ios' | 'other' {
  const isIos = /iphone|ipad|ipod/i.test(userAgent);
  // A newer iPad calls itself a Mac.
  return isIos || (/macintosh/i.test(userAgent) && touchPoints > 1) ? 'ios' : 'other';
}
