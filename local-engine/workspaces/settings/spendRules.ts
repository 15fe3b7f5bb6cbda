import type { Input } from '../../base/http/input';

export const STOP_RULES = ['unattended', 'everything'] as const;
export const CAP_FIELDS = ['dailyUsd', 'monthlyUsd', 'dailyTokens', 'monthlyTokens'] as const;

/** What stops when a cap is reached: only unattended work, or everything. */
export type StopRule = (typeof STOP_RULES)[number];
export type CapField = (typeof CAP_FIELDS)[number];
/** A missing field sets no limit. */
export type SpendLimits = Partial<Record<CapField, number>>;

export interface SpendRules {
  stops: StopRule;
  server: SpendLimits;
  bots: Record<string, SpendLimits>;
}

function readSpendLimits(input: Input | undefined): SpendLimits {
  const limits: SpendLimits = {};
  if (!input) return limits;
  for (const field of CAP_FIELDS) {
    const limit = input.optionalNumber(field);
    if (!limit) continue;
    const isWhole = !field.endsWith('Tokens') || Number.isInteger(limit);
    limits[field] = isWhole
      ? limit
      : input.correct(field, 'must be a whole number', Math.ceil(limit));
  }
  return limits;
}

/** Reads the spending caps of a workspace and of these bots. Those of other bots are ignored. */
export function readSpendRules(input: Input, botIds: string[]): SpendRules {
  const bots = input.record('bots');
  const limited = botIds.flatMap((id) => {
    const limits = readSpendLimits(bots.optionalRecord(id));
    return Object.keys(limits).length > 0 ? [[id, limits] as const] : [];
  });
  return {
    stops: input.oneOf('stops', STOP_RULES),
    server: readSpendLimits(input.record('server')),
    bots: Object.fromEntries(limited),
  };
}

/** No single request costs more, not even a long video. */
export const MAX_COST = 10_000;

/**
 * Returns the cost of a request in US dollars, or null if the value cannot be one. A negative cost
 * would make room below the spending caps.
 */
export const readCost = (value: unknown): number | null =>
  typeof value === 'number' && value >= 0 && value <= MAX_COST ? value : null;

export const MAX_TOKENS = 1e12;

/** Returns a number of tokens, or 0 if the value cannot be one. */
export const readTokenCount = (value: unknown): number =>
  typeof value === 'number' && value >= 0 && value <= MAX_TOKENS ? Math.round(value) : 0;
