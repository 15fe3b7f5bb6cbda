import { zoneOfAccount } from '../base/words/timeZone';
import type { Engine, Workspace } from '../context';
import { startOfDay, startOfMonth, startOfWeek } from '../homes/routines/days';
import { highestCap } from '../reach/models/spendCaps';
import { IS_UNPRICED } from '../reach/models/usage';
import type { Invite } from './invites';
import type { Period } from './terms';

const startOf: Record<Period, (now: number, timeZone: string) => number> = {
  daily: startOfDay,
  weekly: startOfWeek,
  monthly: startOfMonth,
  total: () => 0,
};

/** The weeks and months of a budget are those of its owner, whoever looks. */
function countsSince({ db, clock }: Books, { terms, ownerId }: Invite): number {
  const start = startOf[terms.cap.period](clock.now(), zoneOfAccount(db, ownerId));
  return Math.max(start, terms.cap.countsFrom ?? 0);
}

const sums = `SELECT COALESCE(SUM(costUsd), 0) AS usd,
  COALESCE(SUM(input - cachedInput + output), 0) AS tokens FROM usage`;

interface Used {
  usd: number;
  tokens: number;
}

type Books = Pick<Engine, 'db' | 'clock'>;

/** What all guests of an invitation have used of its budget. */
export function usedOf(books: Books, invite: Invite): number {
  const sql = `${sums} WHERE at >= ? AND grantId IN (SELECT id FROM grants WHERE inviteId = ?)`;
  const row = books.db.first<Used>(sql, countsSince(books, invite), invite.id);
  return row?.[invite.terms.cap.unit] ?? 0;
}

/** Whether nobody knows what some of it has cost. */
export const hasUnpriced = (books: Books, invite: Invite): boolean =>
  books.db.first(
    `SELECT 1 FROM usage WHERE at >= ? AND ${IS_UNPRICED}
      AND grantId IN (SELECT id FROM grants WHERE inviteId = ?)`,
    countsSince(books, invite),
    invite.id,
  ) !== undefined;

/** What one guest has used of it. */
export function usedByGrant(books: Books, invite: Invite, grantId: string): number {
  const sql = `${sums} WHERE at >= ? AND grantId = ?`;
  const row = books.db.first<Used>(sql, countsSince(books, invite), grantId);
  return row?.[invite.terms.cap.unit] ?? 0;
}

export const isUsedUp = (books: Books, invite: Invite): boolean => {
  const { amount } = invite.terms.cap;
  return amount !== null && usedOf(books, invite) >= amount;
};

export const firstUseOf = ({ db }: Pick<Engine, 'db'>, grantId: string): number | null =>
  db.first<{ at: number | null }>('SELECT MIN(at) AS at FROM usage WHERE grantId = ?', grantId)
    ?.at ?? null;

/** How much the owner has used of their own quota: the spending cap that is nearest to its end.
 * Without a cap nobody knows. */
export function quotaOf(owner: Workspace, botId: string) {
  const cap = highestCap(owner, botId);
  return cap && { percent: cap.percent, resetsAt: cap.resetsAt };
}
