import { isC9IntentId } from '../../engine/approvalLinks';
import { asNumber, asRecord, isRecord, oneOf } from '../../engine/records/coerce';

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
