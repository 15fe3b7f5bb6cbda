import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { asList, asRecord } from '../../engine/records/coerce';
import { accountPart } from '../library/accountPart';
import type { CanvasShareRecord } from './records';

const MOST_KEPT = 50;

/** The links that one account made on this device, by app. */
export function openShareStore(accountId: string | null | undefined) {
  const storageKey = `tolva.canvas.shares.seq78.${accountPart(accountId)}`;
  const readAll = () => asRecord(readJson(deviceStorage, storageKey));
  const read = (stateKey: string) => asList(readAll()[stateKey]) as CanvasShareRecord[];

  function write(stateKey: string, shares: readonly CanvasShareRecord[]): void {
    const all = { ...readAll(), [stateKey]: shares.slice(-MOST_KEPT) };
    deviceStorage.write(storageKey, JSON.stringify(all));
  }

  return {
    read,
    write,

    /** Of all apps. */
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
