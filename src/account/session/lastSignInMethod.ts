import { storedValue } from '../../engine/storedValue';

const methods = ['email', 'passkey', 'qr'] as const;
export type LastSignInMethod = (typeof methods)[number];

/**
 * The last sign-in method on this device. Null for a pairing code, whose field always comes
 * first.
 */
export const lastSignInMethod = storedValue<LastSignInMethod | null>({
  key: 'tolva-last-way-in',
  initial: null,
  read: (text) => methods.find((way) => way === text),
  write: (way) => way,
});
