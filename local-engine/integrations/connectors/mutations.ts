import { randomBytes } from 'node:crypto';
import { isUsableTime } from '../../../src/i18n/isUsableTime';
import { ApiError, notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import { formatLine, type TextLine } from '../../base/texts/translatableText';
import type { Workspace } from '../../context';

/** After this time a request can no longer be approved and is never sent. */
export const APPROVAL_WINDOW_MS = 10 * 60_000;

type DecidedState = 'approved' | 'in_flight' | 'succeeded' | 'rejected_remote' | 'uncertain';
export type MutationState = 'pending_approval' | DecidedState | 'expired' | 'denied';

/** A request that changes something at a connected service. It never contains the service's key. */
export interface MutationRequest {
  serviceId: string;
  /** The service's own name for the requested operation. */
  endpointId: string;
  method: string;
  url: string;
  params?: unknown;
  /** Only "standard" requests can be approved. */
  riskTier: string;
  /** The address of a simulated service in tests. */
  playedAt?: string;
  /** What has happened since the bot asked. */
  note?: TextLine;
}

export interface Mutation extends MutationRequest {
  id: string;
  threadId: string;
  state: MutationState;
  createdAt: number;
  expiresAt: number;
  idempotencyKey: string;
}

interface MutationRow {
  id: string;
  threadId: string;
  state: MutationState;
  createdAt: number;
  expiresAt: number;
  record: string;
}

export const newMutationId = (): string => `cmi_${randomBytes(16).toString('hex')}`;

/** Saves a request that a bot wants to send. It is only sent after `approveMutation`. */
export function addMutation(
  w: Workspace,
  threadId: string,
  id: string,
  request: MutationRequest,
  lifetimeMs = APPROVAL_WINDOW_MS,
): void {
  const now = w.clock.now();
  w.db.run(
    `INSERT INTO mutations (id, accountId, threadId, state, createdAt, expiresAt, record)
      VALUES (?, ?, ?, 'pending_approval', ?, ?, ?)`,
    id,
    w.accountId,
    threadId,
    now,
    now + lifetimeMs,
    JSON.stringify({ ...request, idempotencyKey: newId() }),
  );
}

/** Asks again with a note. The request gets a new id and new time, and keeps its content. */
export function renewMutation(w: Workspace, id: string, note: TextLine): string {
  const renewedId = newMutationId();
  w.db.run(
    `UPDATE mutations SET id = ?, expiresAt = ?, record = json_set(record, '$.note', json(?))
      WHERE id = ? AND accountId = ?`,
    renewedId,
    w.clock.now() + APPROVAL_WINDOW_MS,
    JSON.stringify(note),
    id,
    w.accountId,
  );
  return renewedId;
}

export function findMutation(w: Workspace, id: string): Mutation {
  const row = w.db.first<MutationRow>(
    `SELECT id, threadId, state, createdAt, expiresAt, record FROM mutations
      WHERE id = ? AND accountId = ?`,
    id,
    w.accountId,
  );
  if (!row) throw notFound('mutation');
  const { record, ...columns } = row;
  const isExpired = columns.state === 'pending_approval' && columns.expiresAt <= w.clock.now();
  return { ...JSON.parse(record), ...columns, ...(isExpired && { state: 'expired' }) };
}

export function requirePendingMutation(w: Workspace, id: string): Mutation {
  const mutation = findMutation(w, id);
  if (mutation.state === 'pending_approval') return mutation;
  if (mutation.state === 'expired') {
    throw new ApiError(410, 'expired', 'The time to confirm this has run out. Nothing was sent.');
  }
  throw new ApiError(409, 'already_decided', 'This has already been decided.');
}

/**
 * Changes the state of a request. Returns false if the request was no longer in the state `from`,
 * so that only one caller acts on it.
 */
export const changeMutationState = (
  w: Workspace,
  id: string,
  from: MutationState,
  to: MutationState,
): boolean =>
  w.db.run(
    'UPDATE mutations SET state = ? WHERE id = ? AND accountId = ? AND state = ?',
    to,
    id,
    w.accountId,
    from,
  ) > 0;

const toIsoTime = (at: number) => new Date(isUsableTime(at) ? at : 0).toISOString();

/**
 * Describes a request for the client. The client uses `remainingMs` instead of the times, because
 * its clock may differ from the engine's.
 */
export function describeMutation(w: Workspace, mutation: Mutation) {
  const { id, state, url, params, createdAt, expiresAt } = mutation;
  const { serviceId, endpointId, method, riskTier, idempotencyKey, note } = mutation;
  const isPending = state === 'pending_approval';
  return {
    ...{ serviceId, endpointId, method, riskTier, idempotencyKey },
    intentId: id,
    status: state,
    normalizedUrl: url,
    displayUrl: url,
    previewParams: params ?? null,
    ...(note && { note: formatLine(w, note) }),
    idempotencyHeader: IDEMPOTENCY_HEADER,
    createdAt: toIsoTime(createdAt),
    expiresAt: toIsoTime(expiresAt),
    expiresAtMs: expiresAt,
    remainingMs: isPending ? expiresAt - w.clock.now() : 0,
  };
}

export const IDEMPOTENCY_HEADER = 'Idempotency-Key';
