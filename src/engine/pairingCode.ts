/** How long a code lets a new device in. */
export const PAIRING_CODE_TTL_MS = 180_000;
