import { readAddressText } from '../../integrations/browser/addressText';
import { listResponsibleBots } from '../../workspaces/bots/delegatedJobs';
import { findRunOfThread } from '../../workspaces/routines/routines';
import type { Turn } from '../turn/turn';
import { findReason } from './browserRules';
import { findAddresses, findSentText } from './findAddresses';
import { findLastTyped } from './givenTexts';
import { findOwnAddresses, isTold, noteToldAddresses } from './ownAddresses';

/** Half a day, so that what runs once a day always begins anew. */
const PERIOD = 12 * 3600_000;

/**
 * Returns for what a bot acts: the last message that a person has typed to it, or else its routine, for
 * each run (`id`) or for all together.
 */
export function findCause(turn: Turn, kind: 'id' | 'routineId' = 'routineId'): string {
  const { w } = turn;
  const findRun = () =>
    listResponsibleBots(w, turn).flatMap(({ threadId }) => findRunOfThread(w, threadId) ?? [])[0];
  return findLastTyped(turn)?.id ?? findRun()?.[kind] ?? w.accountId;
}

/** Returns how much sites have learned from the bots for the same cause, in characters. */
export const getToldLength = (turn: Turn): number =>
  turn.w.db.first<{ length: number }>(
    'SELECT length FROM toldLengths WHERE accountId = ? AND cause = ? AND since > ?',
    turn.w.accountId,
    findCause(turn),
    turn.w.clock.now() - PERIOD,
  )?.length ?? 0;

export function addToldLength(turn: Turn, length: number): void {
  if (length === 0) return;
  const { db, accountId, clock } = turn.w;
  const now = clock.now();
  const cause = findCause(turn);
  db.transaction(() => {
    db.run('DELETE FROM toldLengths WHERE accountId = ? AND since <= ?', accountId, now - PERIOD);
    db.run(
      `INSERT INTO toldLengths (accountId, cause, since, length) VALUES (?, ?, ?, ?)
        ON CONFLICT DO UPDATE SET length = length + excluded.length`,
      ...[accountId, cause, now, length],
    );
  });
}

/**
 * Returns whether a tool would tell others too much that the bot has written, in addresses and beside
 * them, or has too many addresses to check them. What it may tell counts as told.
 */
export async function tellsTooMuch(turn: Turn, input: Record<string, unknown>): Promise<boolean> {
  const addresses = findAddresses(input);
  if (!addresses) return true;
  const own = (await findOwnAddresses(turn, addresses)).filter((one) => !isTold(turn.w, one));
  const lengths = [...own.map(readAddressText), findSentText(input)].map(({ length }) => length);
  const sum = lengths.reduce((total, length) => total + length, 0);
  const told = getToldLength(turn) + sum;
  const isTooMuch = lengths.some(
    (length) => findReason({ deed: 'tell', isKnown: false, length, told: told - length }) !== null,
  );
  if (isTooMuch) return true;
  addToldLength(turn, sum);
  noteToldAddresses(turn.w, own);
  return false;
}
