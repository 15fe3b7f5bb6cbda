import { storedValue } from '../../engine/storedValue';

/**
 * The user's reaction to the offer on this device: "dismissed", "enabled", or null if there is
 * none yet.
 */
export const passkeyOfferMemory = storedValue<string | null>({
  key: 'tolva-574-passkey-offer',
  initial: null,
  read: (text) => text,
  write: (state) => state,
});

/** The suggested name for a passkey of this device. */
export function passkeyDeviceLabel({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'> = navigator): string {
  const isApple = /macintosh|mac os/i.test(userAgent);
  if (/iphone/i.test(userAgent)) return 'iPhone · Face ID';
  // iPads identify as Macs.
  if (/ipad/i.test(userAgent) || (isApple && maxTouchPoints > 1)) {
    return 'iPad · Face ID / Touch ID';
  }
  if (/android/i.test(userAgent)) return 'Android · Passkey';
  if (/windows/i.test(userAgent)) return 'Windows · Windows Hello';
  return isApple ? 'Mac · Touch ID' : 'Tolva · Passkey';
}

interface OfferFacts {
  /** The number of passkeys that are not revoked. */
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
