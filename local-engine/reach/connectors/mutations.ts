import { randomBytes } from 'node:crypto';
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';

/** So long a yes may take. After that nothing is sent. */
export const WINDOW = 10 * 60_000;

type DecidedState = 'approved' | 'in_flight' | 'succeeded' | 'rejected_remote' | 'uncertain';
export type MutationState = 'pending_approval' | DecidedState | 'expired' | 'denied';

/** One request that changes something at a service. It never holds the key to the service. */
export interface MutationRequest {
  serviceId: string;
  /** What it does, in the words of the service. */
  endpointId: string;
  method: string;
  url: string;
  /** The body, which travels as JSON. */
  params?: unknown;
  /** Anything but "standard" cannot be confirmed. */
  riskTier: string;
  /** Where a test plays the service. */
  playedAt?: string;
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

/** Notes what a bot wants to do. Nothing happens before `approveMutation`. */
export function addMutation(
  w: Workspace,
  threadId: string,
  id: string,
  request: MutationRequest,
  lasts = WINDOW,
): void {
  const now = w.clock.now();
  w.db.run(
    `INSERT INTO mutations (id, accountId, threadId, state, createdAt, expiresAt, record)
      VALUES (?, ?, ?, 'pending_approval', ?, ?, ?)`,
    id,
    w.accountId,
    threadId,
    now,
    now + lasts,
    JSON.stringify({ ...request, idempotencyKey: newId() }),
  );
}

export function findMutation(w: Workspace, id: string): Mutation {
  const row = w.db.first<MutationRow>(
    `SELECT id, threadId, state, createdAt, expiresAt, record FROM mutations
      WHERE id = ? AND accountId = ?`,
    id,
    w.accountId,
  );
  if (!row) throw notFound('mutation');
  const { record, ...facts } = row;
  const isLate = facts.state === 'pending_approval' && facts.expiresAt <= w.clock.now();
  return { ...JSON.parse(record), ...facts, ...(isLate && { state: 'expired' }) };
}

export function needPending(w: Workspace, id: string): Mutation {
  const mutation = findMutation(w, id);
  if (mutation.state === 'pending_approval') return mutation;
  if (mutation.state === 'expired') {
    throw new Refusal(410, 'expired', 'The time to confirm this is over. Nothing was sent.');
  }
  throw new Refusal(409, 'already_decided', 'This was already decided.');
}

/** Moves it on. False when it was not in that state any more: whoever moves it acts on it. */
export const moveMutation = (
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

const timeText = (at: number) => new Date(at).toISOString();

/** As the client reads it. The remaining time counts, since the two clocks may differ. */
export function describeMutation(w: Workspace, mutation: Mutation) {
  const { id, state, url, params, createdAt, expiresAt } = mutation;
  const { serviceId, endpointId, method, riskTier, idempotencyKey } = mutation;
  const isPending = state === 'pending_approval';
  return {
    ...{ serviceId, endpointId, method, riskTier, idempotencyKey },
    intentId: id,
    status: state,
    normalizedUrl: url,
    displayUrl: url,
    previewParams: params ?? null,
    idempotencyHeader: IDEMPOTENCY_HEADER,
    createdAt: timeText(createdAt),
    expiresAt: timeText(expiresAt),
    expiresAtMs: expiresAt,
    remainingMs: isPending ? expiresAt - w.clock.now() : 0,
  };
}

export const IDEMPOTENCY_HEADER = 'Idempotency-Key';
