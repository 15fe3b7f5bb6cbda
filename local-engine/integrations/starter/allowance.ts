import type { Workspace } from '../../context';

/**
 * The free messages of a new workspace. The cloud that grants them is simulated, and only in
 * tests.
 */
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
  /**
   * Cost of the messages so far. Like the number of messages per day, it is counted only after
   * the sign-in.
   */
  costUsd: number;
  /** The day of the last message, and the number of messages on that day. */
  day: string;
  usedToday: number;
}

const defaultAllowance: Allowance = {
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

/** Assumed cost, because the practice script answers for free. */
export const ANSWER_COST_USD = 0.004;
const DAY = 24 * 3600_000;

/** The daily limit resets at midnight UTC. */
const utcDayOf = (at: number): string => new Date(at).toISOString().slice(0, 10);

/** Returns undefined if no free messages are granted. */
export function readAllowance(w: Workspace): Allowance | undefined {
  if (!w.settings.isTest) return undefined;
  const row = w.db.first<{ record: string }>(
    'SELECT record FROM starterAllowances WHERE accountId = ?',
    w.accountId,
  );
  if (!row) return undefined;
  const allowance: Allowance = JSON.parse(row.record);
  const day = utcDayOf(w.clock.now());
  return allowance.day === day ? allowance : { ...allowance, day, usedToday: 0 };
}

/** The first change creates the allowance. */
export function changeAllowance(
  w: Workspace,
  {
    limits,
    ...change
  }: { limits?: Partial<Allowance['limits']> } & Omit<Partial<Allowance>, 'limits'>,
): void {
  const old = readAllowance(w) ?? defaultAllowance;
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
    dailyResetAtUtc: `${utcDayOf(w.clock.now() + DAY)}T00:00:00.000Z`,
    costUsedUsd: costUsd,
    costCapUsd,
  };
}

export type AllowanceProblem = 'missing' | 'paused' | 'anonymous' | 'complete' | 'today';

/** Returns why there is no free message now, or undefined if there is one. */
export function findAllowanceProblem(
  w: Workspace,
  allowance = readAllowance(w),
): AllowanceProblem | undefined {
  if (!allowance) return 'missing';
  if (allowance.isPaused) return 'paused';
  const { isSignedIn } = allowance;
  const left = describeAllowance(w, allowance);
  if (left.remaining === 0) return isSignedIn ? 'complete' : 'anonymous';
  if (isSignedIn && left.costUsedUsd >= left.costCapUsd) return 'complete';
  return isSignedIn && left.dailyRemaining === 0 ? 'today' : undefined;
}

/** Uses one free message, or returns why there is none. */
export function consumeFreeMessage(w: Workspace): AllowanceProblem | undefined {
  return w.db.transaction(() => {
    const allowance = readAllowance(w);
    const obstacle = findAllowanceProblem(w, allowance);
    if (obstacle || !allowance) return obstacle;
    const { isSignedIn, used, usedToday, costUsd } = allowance;
    changeAllowance(w, {
      used: used + 1,
      ...(isSignedIn && { usedToday: usedToday + 1, costUsd: costUsd + ANSWER_COST_USD }),
    });
    return undefined;
  });
}
