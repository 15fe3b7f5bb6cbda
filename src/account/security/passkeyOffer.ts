import { storedValue } from '../../engine/storedValue';

/** What became of the offer on this device, "dismissed" or "enabled"; null before an answer. */
export const passkeyOfferMemory = storedValue<string | null>({
  key: 'tolva-574-passkey-offer',
  initial: null,
  read: (text) => text,
  write: (state) => state,
});

/** What the list of passkeys calls the one of this device. */
export function passkeyDeviceLabel({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'> = navigator): string {
  const isApple = /macintosh|mac os/i.test(userAgent);
  if (/iphone/i.test(userAgent)) return 'iPhone · Face ID';
  // An iPad calls itself a Mac.
  if (/ipad/i.test(userAgent) || (isApple && maxTouchPoints > 1)) {
    return 'iPad · Face ID / Touch ID';
  }
  if (/android/i.test(userAgent)) return 'Android · Passkey';
  if (/windows/i.test(userAgent)) return 'Windows · Windows Hello';
  return isApple ? 'Mac · Touch ID' : 'Tolva · Passkey';
}

interface OfferFacts {
  /** Passkeys that still open the account. */
  activeCount: number;
  serverSupported: boolean;
  environmentSupported: boolean;
  memory: string | null;
}

export const shouldOfferPasskey = (facts: OfferFacts): boolean =>
  facts.memory === null &&
  facts.activeCount === 0 &&
  facts.serverSupported &&
  facts.environmentSupported;
