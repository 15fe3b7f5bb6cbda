/** How long a new device can use a pairing code. */
export const PAIRING_CODE_TTL_MS = 180_000;
