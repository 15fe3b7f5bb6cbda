import { readJson, tabStorage } from '../../engine/deviceStorage';
import { asRecord, isNonBlankText, isNumber } from '../../engine/records/coerce';

const KEY = 'tolva-awaited-code';
/** As long as the engine takes the code. */
const KEPT_MS = 600_000;

export interface AwaitedCode {
  email: string;
  challengeId: string;
  isInLog: boolean;
  invite: string;
}

/**
 * The code is read in another app, and a phone may throw the page away meanwhile. What is kept opens
 * nothing without it.
 */
export function readAwaitedCode(): AwaitedCode | null {
  const { email, challengeId, isInLog, invite, at } = asRecord(readJson(tabStorage, KEY));
  const isFresh = isNumber(at) && Math.abs(Date.now() - at) < KEPT_MS;
  if (!isFresh || !isNonBlankText(email) || !isNonBlankText(challengeId)) return null;
  return {
    email,
    challengeId,
    isInLog: isInLog === true,
    invite: isNonBlankText(invite) ? invite : '',
  };
}

export function keepAwaitedCode(code: AwaitedCode | null): void {
  if (code) tabStorage.write(KEY, JSON.stringify({ ...code, at: Date.now() }));
  else tabStorage.remove(KEY);
}
