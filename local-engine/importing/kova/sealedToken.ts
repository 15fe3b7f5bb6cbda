import { type Fields, isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';

type Purpose = 'move' | 'vault';

/**
 * Encrypts data that the engine needs again in a later request. The page stores the token, but
 * can neither read nor change it.
 */
export const sealToken = (w: Workspace, purpose: Purpose, content: object): string =>
  Buffer.from(w.vault.encrypt(JSON.stringify({ purpose, ...content })), 'base64').toString('hex');

/** Returns null if the engine did not create the token for this purpose. */
export function openToken(w: Workspace, purpose: Purpose, sealed: string): Fields | null {
  try {
    const note = JSON.parse(w.vault.decrypt(Buffer.from(sealed, 'hex').toString('base64')));
    return isRecord(note) && note.purpose === purpose ? note : null;
  } catch {
    return null;
  }
}
