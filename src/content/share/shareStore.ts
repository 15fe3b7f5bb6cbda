/*
 * Keeps one JSON object per account in device storage, mapping each app's state key to its list of
 * links, oldest first. Reads go back to storage and nothing is cached, so the stored text is the
 * only state. Both changing methods read an app's list, build a new array and hand it to the
 * shared write step, which limits its length.
 */
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { asList, asRecord } from '../../engine/records/coerce';
import { accountStorageKey } from '../library/accountStorageKey';
import type { CanvasShareRecord } from './shareRecords';

const MAX_LINKS_PER_APP = 50;

/** The stored links that an account has created on this device, by app. */
export function openShareStore(accountId: string | null | undefined) {
  const storageKey = `tolva.canvas.shares.seq78.${accountStorageKey(accountId)}`;
  const readAll = () => asRecord(readJson(deviceStorage, storageKey));
  const read = (stateKey: string) => asList(readAll()[stateKey]) as CanvasShareRecord[];

  function write(stateKey: string, shares: readonly CanvasShareRecord[]): void {
    // Spreading the stored object first preserves the lists of other apps. The negative slice
    // keeps the end of the list, where append puts new links, so a 51st link pushes out the
    // oldest.
    const all = { ...readAll(), [stateKey]: shares.slice(-MAX_LINKS_PER_APP) };
    deviceStorage.write(storageKey, JSON.stringify(all));
  }

  return {
    read,
    write,

    /** Returns the ids of the links to all apps. */
    readIds: () =>
      new Set(
        Object.values(readAll()).flatMap((shares) =>
          asList(shares).map((share) => String(asRecord(share).id)),
        ),
      ),

    append(stateKey: string, share: CanvasShareRecord): CanvasShareRecord[] {
      const shares = [...read(stateKey), share];
      write(stateKey, shares);
      return shares;
    },

    markRevoked(stateKey: string, id: string): CanvasShareRecord[] {
      const revoked = { revoked: true, revokedAt: Date.now(), status: 'revoked' } as const;
      const shares = read(stateKey).map((share) =>
        share.id === id ? { ...share, ...revoked } : share,
      );
      write(stateKey, shares);
      return shares;
    },
  };
}
