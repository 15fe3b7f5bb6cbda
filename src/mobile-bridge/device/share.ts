import type { NativePlatform } from '../native';

const MAX_SHARED_BYTES = 262_144_000;

interface SharePayload {
  title?: string;
  text?: string;
  url?: string;
}

/** What another app has handed over. */
interface IncomingShare extends SharePayload {
  id: string;
  kind: string;
  mimeType?: string;
  sizeBytes?: number;
  requiresExplicitAccountAndThreadConfirmation: true;
}

const filled = (item: Record<string, unknown>, names: string[]) =>
  Object.fromEntries(names.filter((name) => item[name]).map((name) => [name, String(item[name])]));

function readShare(item: Record<string, unknown> | null): IncomingShare[] {
  if (typeof item?.id !== 'string') return [];
  const { id, kind, sizeBytes } = item;
  const isSized = typeof sizeBytes === 'number';
  if (isSized && sizeBytes > MAX_SHARED_BYTES) return [];
  const share: IncomingShare = {
    id,
    kind: String(kind || 'text'),
    ...filled(item, ['title', 'url', 'text', 'mimeType']),
    ...(isSized && { sizeBytes }),
    requiresExplicitAccountAndThreadConfirmation: true,
  };
  return [share];
}

export function createShareAdapter({
  share: sheet,
  plugin,
}: Pick<NativePlatform, 'share' | 'plugin'>) {
  const share = (payload: SharePayload): Promise<boolean> =>
    sheet.share(filled({ ...payload }, ['title', 'text', 'url'])).then(
      () => true,
      () => false,
    );

  // Invites call the adapter itself.
  return Object.assign((payload: SharePayload) => share(payload), {
    share,
    canShare: (): Promise<boolean> =>
      sheet.canShare().then(
        ({ value }) => value,
        () => typeof navigator.share === 'function',
      ),
    async getPendingIncomingShares(): Promise<IncomingShare[]> {
      const { items } = await plugin.getPendingSharedItems().catch(() => ({ items: [] }));
      return Array.isArray(items) ? items.flatMap(readShare) : [];
    },
    acknowledgeIncomingShare: (id: string): Promise<void> =>
      plugin.acknowledgeSharedItem({ id }).then(
        () => {},
        () => {},
      ),
  });
}
