import { type Fields, isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';

type Purpose = 'move' | 'vault';

/** What the engine has found and must know again when the page comes back to it. The page carries it
 * and can neither read nor change it. */
export const sealNote = (w: Workspace, purpose: Purpose, content: object): string =>
  Buffer.from(w.safe.seal(JSON.stringify({ purpose, ...content })), 'base64').toString('hex');

/** Null for anything that the engine has not sealed for this purpose. */
export function openNote(w: Workspace, purpose: Purpose, sealed: string): Fields | null {
  try {
    const note = JSON.parse(w.safe.open(Buffer.from(sealed, 'hex').toString('base64')));
    return isRecord(note) && note.purpose === purpose ? note : null;
  } catch {
    return null;
  }
}
