import { storedValue } from '../../engine/storedValue';

const ways = ['email', 'passkey', 'qr'] as const;
export type WayIn = (typeof ways)[number];

/** How somebody came in on this device last; null for a code, which stands first anyway. */
export const lastWay = storedValue<WayIn | null>({
  key: 'tolva-last-way-in',
  initial: null,
  read: (text) => ways.find((way) => way === text),
  write: (way) => way,
});
