import { isC9IntentId } from '../../engine/approvalLinks';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { asNumber, asRecord, isRecord, oneOf } from '../../engine/records/coerce';
import { cleanDisplayName } from '../../i18n/botText';
import { toolkitDisplayName } from '../../i18n/serviceNames';

export const C9_INTENT_STATUSES = [
  'pending_approval',
  'approved',
  'in_flight',
  'succeeded',
  'rejected_remote',
  'uncertain',
  'expired',
  'denied',
] as const;
export type IntentStatus = (typeof C9_INTENT_STATUSES)[number];

export const C9_MAX_WINDOW_MS = 600_000;

/**
 * A request to an outside service that a bot has prepared. The engine sends it only after the
 * user approves it.
 */
export interface MutationIntent {
  intentId: string;
  serviceId: string;
  endpointId: string;
  method: string | null;
  normalizedUrl: string | null;
  displayUrl: string | null;
  previewParams: unknown;
  /** What has happened since the bot asked, and whether the user still wants the action. */
  note: string | null;
  idempotencyKey: string;
  idempotencyHeader: string | null;
  riskTier: string;
  status: IntentStatus;
  createdAt: string | null;
  expiresAt: string | null;
  expiresAtMs: number;
  /** Time left to confirm the action when the engine sent this response. */
  remainingMs: number;
}

const textOrNull = (value: unknown): string | null =>
  (typeof value === 'string' && value.trim()) || null;

const clampWindow = (ms: number) => Math.min(Math.max(ms, 0), C9_MAX_WINDOW_MS);

export function parseMutationIntent(response: unknown): MutationIntent | null {
  const { intent } = asRecord(response);
  if (!isRecord(intent)) return null;
  const { intentId } = intent;
  const status = oneOf(intent.status, C9_INTENT_STATUSES);
  if (!isC9IntentId(intentId) || !status) return null;
  return {
    intentId,
    status,
    serviceId: textOrNull(intent.serviceId) ?? '',
    endpointId: textOrNull(intent.endpointId) ?? '',
    method: textOrNull(intent.method)?.toUpperCase() ?? null,
    normalizedUrl: textOrNull(intent.normalizedUrl),
    displayUrl: textOrNull(intent.displayUrl),
    previewParams: intent.previewParams ?? null,
    note: textOrNull(intent.note),
    idempotencyKey: textOrNull(intent.idempotencyKey) ?? '',
    idempotencyHeader: textOrNull(intent.idempotencyHeader),
    riskTier: textOrNull(intent.riskTier) ?? '',
    createdAt: textOrNull(intent.createdAt),
    expiresAt: textOrNull(intent.expiresAt),
    expiresAtMs: asNumber(intent.expiresAtMs),
    remainingMs: clampWindow(asNumber(intent.remainingMs)),
  };
}

/**
 * Returns true if the user can approve the action in the client. Payments, deletions and
 * unencrypted URLs cannot be approved here.
 */
export const isOneClickC9 = ({ riskTier, method, normalizedUrl }: MutationIntent): boolean =>
  riskTier === 'standard' &&
  ['POST', 'PUT', 'PATCH'].includes(method ?? '') &&
  /^https:\/\//i.test(normalizedUrl ?? '');

/**
 * Returns the time at which the approval expires, by the clock of this device. The engine's clock
 * may differ, so it only sends the remaining time.
 */
export const c9Deadline = ({ remainingMs }: MutationIntent, now: number): number =>
  now + clampWindow(remainingMs);

const upperFirst = (text: string): string => text.slice(0, 1).toUpperCase() + text.slice(1);

const withoutReadOnly = (id: string) => id.replace(/-read-?only$/, '');
const firstWord = (id: string) => id.split('-')[0];

/**
 * Returns the name of a service. If the catalogue only has a read-only entry for the service, the
 * name comes from that entry.
 */
export function c9ServiceName(
  serviceId: string,
  catalog: readonly Pick<ConnectorSpec, 'id' | 'name'>[],
): string {
  const id = serviceId.toLowerCase();
  const entry =
    catalog.find((one) => one.id === id) ??
    catalog.find(
      (one) =>
        withoutReadOnly(one.id) === withoutReadOnly(id) || firstWord(one.id) === firstWord(id),
    );
  if (!entry) return upperFirst(toolkitDisplayName(id || 'service'));
  const name = cleanDisplayName(entry.name).replace(/\s*\(read[- ]?only\)$/i, '');
  return upperFirst(name);
}

/** Converts an engine id to text: "pages.createNew" becomes "Pages create new". */
export function humanizeKey(text: string): string {
  const words = text
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/[_\-.:/]+/g, ' ')
    .trim();
  return upperFirst(words.toLowerCase());
}

export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000));
  return [Math.floor(seconds / 60), seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}
