import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, isNonBlankText, isNumber } from '../../engine/records/coerce';

const KEY = 'tolva-awaited-code';
/** The engine accepts a code for this long. */
const CODE_LIFETIME_MS = 600_000;

export interface PendingEmailCode {
  email: string;
  challengeId: string;
  isInLog: boolean;
  invite: string;
}

/**
 * Phones may unload the page while the user reads the code in another app. The stored data cannot
 * sign in without the code.
 */
export function readPendingEmailCode(): PendingEmailCode | null {
  const { email, challengeId, isInLog, invite, at } = asRecord(readJson(tabStorage, KEY));
  const isFresh = isNumber(at) && Math.abs(Date.now() - at) < CODE_LIFETIME_MS;
  if (!isFresh || !isNonBlankText(email) || !isNonBlankText(challengeId)) return null;
  return {
    email,
    challengeId,
    isInLog: isInLog === true,
    invite: isNonBlankText(invite) ? invite : '',
  };
}

export function savePendingEmailCode(code: PendingEmailCode | null): void {
  if (code) tabStorage.write(KEY, JSON.stringify({ ...code, at: Date.now() }));
  else tabStorage.remove(KEY);
}
