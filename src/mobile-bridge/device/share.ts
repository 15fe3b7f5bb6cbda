/*
 * Opens the phone's share sheet and lists what other apps have shared with this one. Outgoing and
 * incoming data pass through the same filter, which drops empty fields. Failures of the phone's
 * side turn into false or an empty list, so callers need no error handling for them.
 */
import type { NativePlatform } from '../nativePlatform';

const MAX_SHARED_BYTES = 262_144_000;

interface SharePayload {
  title?: string;
  text?: string;
  url?: string;
}

interface IncomingShare extends SharePayload {
  id: string;
  kind: string;
  mimeType?: string;
  sizeBytes?: number;
  requiresExplicitAccountAndThreadConfirmation: true;
}

/**
 * Drops empty values and turns the rest into text, so { title: '', url: 'a' } becomes { url: 'a'
 * }.
 */
const pickStrings = (item: Record<string, unknown>, names: string[]) =>
  Object.fromEntries(names.filter((name) => item[name]).map((name) => [name, String(item[name])]));

/**
 * Returns a list of one item or none, so that flatMap leaves out what is invalid.
 */
function parseIncomingShare(item: Record<string, unknown> | null): IncomingShare[] {
  if (typeof item?.id !== 'string') return [];
  const { id, kind, sizeBytes } = item;
  const isSized = typeof sizeBytes === 'number';
  // An item without a numeric size is kept, but carries no sizeBytes.
  if (isSized && sizeBytes > MAX_SHARED_BYTES) return [];
  const share: IncomingShare = {
    id,
    kind: String(kind || 'text'),
    ...pickStrings(item, ['title', 'url', 'text', 'mimeType']),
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
    sheet.share(pickStrings({ ...payload }, ['title', 'text', 'url'])).then(
      () => true,
      () => false,
    );

  // The adapter is itself a function that opens the share sheet, because the invite dialog calls
  // it like one.
  return Object.assign((payload: SharePayload) => share(payload), {
    share,
    canShare: (): Promise<boolean> =>
      sheet.canShare().then(
        ({ value }) => value,
        () => typeof navigator.share === 'function',
      ),
    async getPendingIncomingShares(): Promise<IncomingShare[]> {
      const { items } = await plugin.getPendingSharedItems().catch(() => ({ items: [] }));
      // The plugin's answer may hold something other than a list, which counts as no items.
      return Array.isArray(items) ? items.flatMap(parseIncomingShare) : [];
    },
    acknowledgeIncomingShare: (id: string): Promise<void> =>
      plugin.acknowledgeSharedItem({ id }).then(
        () => {},
        () => {},
      ),
  });
}
