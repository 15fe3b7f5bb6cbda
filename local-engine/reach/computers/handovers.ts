/*
 * Handovers live as records in the `handovers` array of a played computer. One is added open with
 * a deadline 24 hours ahead, and is closed by a resume or by `endHandovers`, which marks them all.
 * Closed records stay in the list, so a late resume is told apart from an unknown id.
 */
import { notFound, Refusal } from '../../base/http/refusal';
import { newId } from '../../base/ids';
import type { Workspace } from '../../context';
import type { Played } from './playedComputers';

const LASTS = 24 * 3600_000;

/** A bot waits for something that only a person can do, such as entering a code. */
export interface Handover {
  id: string;
  expiresAt: number;
  isOver: boolean;
}

export const isWaiting = ({ isOver, expiresAt }: Handover, now: number): boolean =>
  !isOver && expiresAt > now;

export function askForPerson(w: Workspace, { handovers }: Played): Handover {
  const handover = { id: newId(), expiresAt: w.clock.now() + LASTS, isOver: false };
  handovers.push(handover);
  return handover;
}

export function endHandovers(w: Workspace, computerId: string): void {
  const handovers = w.playedComputers.find(w.accountId, computerId)?.handovers ?? [];
  for (const handover of handovers) handover.isOver = true;
}

export function resumeHandover(w: Workspace, { handovers }: Played, id: string): void {
  const handover = handovers.find((one) => one.id === id);
  if (!handover) throw notFound('handover');
  // Checked before the deadline: a handover that is both over and expired answers 409, not 403.
  if (handover.isOver) {
    throw new Refusal(409, 'HANDOVER_ALREADY_USED', 'The bot has gone on already.');
  }
  if (handover.expiresAt <= w.clock.now()) {
    throw new Refusal(403, 'handover_expired', 'This link has expired.');
  }
  handover.isOver = true;
}
