import { startOfDay, startOfMonth, startOfWeek } from '../base/texts/startOfDay';
import { timeZoneOfAccount } from '../base/texts/timeZone';
import type { Engine, Workspace } from '../context';
import { IS_UNPRICED } from '../integrations/models/modelUsage';
import { findMostUsedCap } from '../integrations/models/spendCaps';
import type { Invite } from './botInvites';
import type { Period } from './terms';

const periodStarts: Record<Period, (now: number, timeZone: string) => number> = {
  daily: startOfDay,
  weekly: startOfWeek,
  monthly: startOfMonth,
  total: () => 0,
};

/**
 * Returns the start of the current budget period. Days, weeks and months begin in the owner's
 * time zone, also for guests in other time zones.
 */
function getPeriodStart({ db, clock }: DbAndClock, { terms, ownerId }: Invite): number {
  const start = periodStarts[terms.cap.period](clock.now(), timeZoneOfAccount(db, ownerId));
  return Math.max(start, terms.cap.countsFrom ?? 0);
}

const selectUsage = `SELECT COALESCE(SUM(costUsd), 0) AS usd,
  COALESCE(SUM(input - cachedInput + output), 0) AS tokens FROM usage`;

interface UsageSums {
  usd: number;
  tokens: number;
}

type DbAndClock = Pick<Engine, 'db' | 'clock'>;

/** All guests of an invite share its budget. */
export function getInviteUsage(engine: DbAndClock, invite: Invite): number {
  const sql = `${selectUsage} WHERE at >= ? AND grantId IN (SELECT id FROM grants WHERE inviteId = ?)`;
  const row = engine.db.first<UsageSums>(sql, getPeriodStart(engine, invite), invite.id);
  return row?.[invite.terms.cap.unit] ?? 0;
}

export const hasUnpricedUsage = (engine: DbAndClock, invite: Invite): boolean =>
  engine.db.first(
    `SELECT 1 FROM usage WHERE at >= ? AND ${IS_UNPRICED}
      AND grantId IN (SELECT id FROM grants WHERE inviteId = ?)`,
    getPeriodStart(engine, invite),
    invite.id,
  ) !== undefined;

export function getGrantUsage(engine: DbAndClock, invite: Invite, grantId: string): number {
  const sql = `${selectUsage} WHERE at >= ? AND grantId = ?`;
  const row = engine.db.first<UsageSums>(sql, getPeriodStart(engine, invite), grantId);
  return row?.[invite.terms.cap.unit] ?? 0;
}

export const isInviteBudgetUsedUp = (engine: DbAndClock, invite: Invite): boolean => {
  const { amount, endsAt } = invite.terms.cap;
  if (endsAt !== undefined && endsAt <= engine.clock.now()) return true;
  return amount !== null && getInviteUsage(engine, invite) >= amount;
};

export const getFirstUse = ({ db }: Pick<Engine, 'db'>, grantId: string): number | null =>
  db.first<{ at: number | null }>('SELECT MIN(at) AS at FROM usage WHERE grantId = ?', grantId)
    ?.at ?? null;

/**
 * Returns how much of their own spending cap the owner has used, in percent. Of several caps, the
 * most used one counts. Undefined if the owner has no cap.
 */
export function getOwnerQuota(owner: Workspace, botId: string) {
  const cap = findMostUsedCap(owner, botId);
  return cap && { percent: cap.percent, resetsAt: cap.resetsAt };
}
