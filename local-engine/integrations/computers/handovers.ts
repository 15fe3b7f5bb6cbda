/*
 * Tracks requests in the `handovers` array of a simulated computer. A request is pending until it
 * is marked as over or its 24 hours have passed. Resuming ends a single request and fails if that
 * is no longer possible, while `endHandovers` ends all of them without checks.
 */
import { ApiError, notFound } from '../../base/http/apiError';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { SimulatedComputer } from './simulatedComputers';

const LIFETIME_MS = 24 * 3600_000;

/** A bot's request for a step that only a person can do, such as entering a code. */
export interface Handover {
  id: string;
  expiresAt: number;
  isOver: boolean;
}

export const isPending = ({ isOver, expiresAt }: Handover, now: number): boolean =>
  !isOver && expiresAt > now;

export function requestHandover(w: Workspace, { handovers }: SimulatedComputer): Handover {
  const handover = { id: newId(), expiresAt: w.clock.now() + LIFETIME_MS, isOver: false };
  handovers.push(handover);
  return handover;
}

/**
 * Does nothing for an unknown computer.
 */
export function endHandovers(w: Workspace, computerId: string): void {
  const handovers = w.simulatedComputers.find(w.accountId, computerId)?.handovers ?? [];
  for (const handover of handovers) handover.isOver = true;
}

export function resumeHandover(w: Workspace, { handovers }: SimulatedComputer, id: string): void {
  const handover = handovers.find((one) => one.id === id);
  if (!handover) throw notFound('handover');
  // This check comes before the expiry, so a used request that has also expired gives 409, not
  // 403.
  if (handover.isOver) {
    throw new ApiError(409, 'HANDOVER_ALREADY_USED', 'The bot has already moved on.');
  }
  if (handover.expiresAt <= w.clock.now()) {
    throw new ApiError(403, 'handover_expired', 'This link has expired.');
  }
  handover.isOver = true;
}
