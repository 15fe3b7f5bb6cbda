import { replaceAddress } from '../../shell/device/replaceAddress';
import type { Navigation } from '../../shell/screens/navigation';

const isPasskeyPart = (part: string) => part === 's=security' || part === 's=passkeys';
const splitHash = (hash: string) => hash.replace(/^#/, '').split('&').filter(Boolean);

/** Returns the settings page that a link in a security mail opens, or null for any other link. */
export const passkeySettingsTarget = (hash: string) =>
  splitHash(hash).some(isPasskeyPart) ? ({ tab: 'devices', anchor: 'passkeys' } as const) : null;

export function stripPasskeyHash(hash: string): string {
  const rest = splitHash(hash).filter((part) => !isPasskeyPart(part));
  return rest.length > 0 ? `#${rest.join('&')}` : '';
}

let isFocusRequested = false;

export function requestPasskeyFocus(): void {
  isFocusRequested = true;
}

/** Whether to scroll to the passkeys. Resets the request. */
export function takePasskeyFocus(): boolean {
  const isRequested = isFocusRequested;
  isFocusRequested = false;
  return isRequested;
}

/**
 * Opens the passkey settings if the page's address asks for them, and removes that part from the
 * address.
 */
export function openPasskeyLink(navigation: Pick<Navigation, 'openSettings'>): void {
  const { pathname, search, hash } = window.location;
  const target = passkeySettingsTarget(hash);
  if (!target) return;
  replaceAddress(window, pathname + search + stripPasskeyHash(hash), history.state);
  requestPasskeyFocus();
  navigation.openSettings(target.tab);
}
