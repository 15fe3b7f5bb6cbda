import { storedValue } from '../../engine/storedValue';

/** What became of the offer on this device, "dismissed" or "enabled"; null before an answer. */
export const passkeyOfferMemory = storedValue<string | null>({
  key: 'tolva-574-passkey-offer',
  initial: null,
  read: (text) => text,
  write: (state) => state,
});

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
