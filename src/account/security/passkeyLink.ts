import { replaceAddress } from '../../shell/device/replaceAddress';
import type { Navigation } from '../../shell/screens/navigation';

const isPasskeyPart = (part: string) => part === 's=security' || part === 's=passkeys';
const partsOf = (hash: string) => hash.replace(/^#/, '').split('&').filter(Boolean);

/** Where the link in a security mail leads; null for any other address. */
export const passkeySettingsTarget = (hash: string) =>
  partsOf(hash).some(isPasskeyPart) ? ({ tab: 'devices', anchor: 'passkeys' } as const) : null;

export function stripPasskeyHash(hash: string): string {
  const rest = partsOf(hash).filter((part) => !isPasskeyPart(part));
  return rest.length > 0 ? `#${rest.join('&')}` : '';
}

let isFocusAsked = false;

export function requestPasskeyFocus(): void {
  isFocusAsked = true;
}

/** Whether the panel shall come into view; it is told once. */
export function takePasskeyFocus(): boolean {
  const isAsked = isFocusAsked;
  isFocusAsked = false;
  return isAsked;
}

/** Opens what the page's address asks for, and takes the wish out of it. */
export function followPasskeyLink(navigation: Pick<Navigation, 'openSettings'>): void {
  const { pathname, search, hash } = window.location;
  const target = passkeySettingsTarget(hash);
  if (!target) return;
  replaceAddress(window, pathname + search + stripPasskeyHash(hash), history.state);
  requestPasskeyFocus();
  navigation.openSettings(target.tab);
}
