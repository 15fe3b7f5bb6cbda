/*
 * Builds a runtime event with a fixed set of fields from an unknown value. Three required texts
 * are checked first, and then each optional field is taken from the event or, for some, from its
 * item. Whole texts are cleaned on the way, but streamed pieces are not.
 */
import { replaceAttachmentTags } from '../../i18n/botText';
import { asCleanText, asNumber, asRecord, nonEmptyText } from '../records/coerce';
import type { RuntimeEvent } from '../records/types';
import { cutText } from '../shortenText';

const statuses: Record<string, RuntimeEvent['status']> = {
  running: 'running',
  in_progress: 'running',
  success: 'success',
  completed: 'success',
  error: 'error',
  failed: 'error',
  cancelled: 'cancelled',
  canceled: 'cancelled',
};

export function normalizeRuntimeEvent(value: unknown): RuntimeEvent | null {
  const raw = asRecord(value);
  const item = asRecord(raw.item);
  const eventId = nonEmptyText(raw.eventId);
  const type = nonEmptyText(raw.type);
  const threadId = nonEmptyText(raw.threadId);
  if (!eventId || !type || !threadId) return null;

  const turnId = nonEmptyText(raw.turnId);
  const itemId = nonEmptyText(raw.itemId ?? item.id);
  const streamKind = nonEmptyText(raw.streamKind);
  const itemType = nonEmptyText(raw.itemType ?? item.type);
  // A name on the item counts only if neither the event nor the item has a title. Cleaning comes
  // before the cut to 300.
  const title = cutText(asCleanText(raw.title ?? item.title ?? item.name), 300);
  const detail = cutText(asCleanText(raw.detail ?? raw.error ?? item.detail ?? item.error), 600);
  const statusText = nonEmptyText(raw.status ?? item.status) ?? '';
  // Only the table's own keys count, so a status such as "toString" does not pick up an inherited
  // function.
  const status = Object.hasOwn(statuses, statusText) ? statuses[statusText] : undefined;
  // Zero stands for no end time, and the key is then left out below.
  const endedAt = asNumber(raw.endedAt ?? item.endedAt);
  return {
    eventId,
    type,
    threadId,
    ...(turnId && { turnId }),
    ...(itemId && { itemId }),
    // `delta` is the next piece of an answer. It is not cleaned, because it may contain only half
    // of a tag or a URL. The joined text has to be cleaned before it is shown.
    ...(typeof raw.delta === 'string' && { delta: raw.delta }),
    ...(typeof raw.text === 'string' && { text: replaceAttachmentTags(raw.text) }),
    ...(streamKind && { streamKind }),
    ...(itemType && { itemType }),
    ...(title && { title }),
    ...(raw.terminal === true && { terminal: true }),
    ...(status && { status }),
    ...(detail && { detail }),
    startedAt: asNumber(raw.startedAt ?? item.startedAt ?? raw.at, Date.now()),
    ...(endedAt !== 0 && { endedAt }),
  };
}
