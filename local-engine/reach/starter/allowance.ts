import type { Workspace } from '../../context';

/** The free messages of a new workspace. Their cloud is played, and only where tests ask for it. */
export interface Allowance {
  limits: {
    anonLimit: number;
    accountLimit: number;
    dailyLimit: number;
    anonCostCapUsd: number;
    accountCostCapUsd: number;
  };
  isPaused: boolean;
  isSignedIn: boolean;
  used: number;
  /** Counted only since the sign-in, as days are. */
  costUsd: number;
  /** The day of the last message, and how many it had. */
  day: string;
  usedToday: number;
}

const first: Allowance = {
  limits: {
    anonLimit: 20,
    accountLimit: 100,
    dailyLimit: 20,
    anonCostCapUsd: 0.15,
    accountCostCapUsd: 0.5,
  },
  isPaused: false,
  isSignedIn: false,
  used: 0,
  costUsd: 0,
  day: '',
  usedToday: 0,
};

/** What one answer is taken to cost. */
export const ANSWER_USD = 0.004;
const DAY = 24 * 3600_000;

/** The days of the allowance begin at midnight of universal time. */
const dayOf = (at: number): string => new Date(at).toISOString().slice(0, 10);

/** Nothing where no free messages are granted. */
export function readAllowance(w: Workspace): Allowance | undefined {
  if (!w.settings.isTest) return undefined;
  const row = w.db.first<{ record: string }>(
    'SELECT record FROM starterAllowances WHERE accountId = ?',
    w.accountId,
  );
  if (!row) return undefined;
  const allowance: Allowance = JSON.parse(row.record);
  const day = dayOf(w.clock.now());
  return allowance.day === day ? allowance : { ...allowance, day, usedToday: 0 };
}

/** The first change grants the allowance. */
export function changeAllowance(
  w: Workspace,
  {
    limits,
    ...change
  }: { limits?: Partial<Allowance['limits']> } & Omit<Partial<Allowance>, 'limits'>,
): void {
  const old = readAllowance(w) ?? first;
  const record = { ...old, ...change, limits: { ...old.limits, ...limits } };
  w.db.run(
    `INSERT INTO starterAllowances (accountId, record) VALUES (?, ?)
      ON CONFLICT (accountId) DO UPDATE SET record = excluded.record`,
    w.accountId,
    JSON.stringify(record),
  );
}

export function describeAllowance(w: Workspace, allowance: Allowance) {
  const { limits, isSignedIn, used, usedToday, costUsd } = allowance;
  const limit = isSignedIn ? limits.accountLimit : limits.anonLimit;
  const remaining = Math.max(0, limit - used);
  const dailyUsed = isSignedIn ? usedToday : 0;
  const costCapUsd = isSignedIn ? limits.accountCostCapUsd : limits.anonCostCapUsd;
  return {
    tier: isSignedIn ? 'free_account' : 'anon',
    limit,
    used: Math.min(used, limit),
    remaining,
    dailyLimit: limits.dailyLimit,
    dailyUsed: Math.min(dailyUsed, limits.dailyLimit),
    dailyRemaining: Math.min(remaining, Math.max(0, limits.dailyLimit - dailyUsed)),
    dailyResetAtUtc: `${dayOf(w.clock.now() + DAY)}T00:00:00.000Z`,
    costUsedUsd: costUsd,
    costCapUsd,
  };
}

export type Obstacle = 'missing' | 'paused' | 'anonymous' | 'complete' | 'today';

/** Why there is no free message now, if there is none. */
export function findObstacle(w: Workspace, allowance = readAllowance(w)): Obstacle | undefined {
  if (!allowance) return 'missing';
  if (allowance.isPaused) return 'paused';
  const { isSignedIn } = allowance;
  const left = describeAllowance(w, allowance);
  if (left.remaining === 0) return isSignedIn ? 'complete' : 'anonymous';
  if (isSignedIn && left.costUsedUsd >= left.costCapUsd) return 'complete';
  return isSignedIn && left.dailyRemaining === 0 ? 'today' : undefined;
}

/** Takes one of the free messages, or says why there is none. */
export function takeMessage(w: Workspace): Obstacle | undefined {
  return w.db.transaction(() => {
    const allowance = readAllowance(w);
    const obstacle = findObstacle(w, allowance);
    if (obstacle || !allowance) return obstacle;
    const { isSignedIn, used, usedToday, costUsd } = allowance;
    changeAllowance(w, {
      used: used + 1,
      ...(isSignedIn && { usedToday: usedToday + 1, costUsd: costUsd + ANSWER_USD }),
    });
    return undefined;
  });
}
