import { asRecord, isNumber } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { useStore } from '../../shell/kit/useStore';

/** How many free messages there are, and how much they may cost. */
export interface StarterLimits {
  anonLimit: number;
  /**
   * The number of free messages after signing in with an e-mail address. Never lower than
   * `anonLimit`.
   */
  accountLimit: number;
  /** The number of free messages per day. Applies only to signed-in users. */
  dailyLimit: number;
  anonCostCapUsd: number;
  accountCostCapUsd: number;
}

export const STARTER_LIMITS: Readonly<StarterLimits> = Object.freeze({
  anonLimit: 20,
  accountLimit: 100,
  dailyLimit: 20,
  anonCostCapUsd: 0.15,
  accountCostCapUsd: 0.5,
});

const asCount = (value: unknown, fallback: number): number =>
  isNumber(value) && Number.isInteger(value) && value >= 1 && value <= 100_000 ? value : fallback;

const asCap = (value: unknown, fallback: number): number =>
  isNumber(value) && value >= 0 && value <= 1000 ? value : fallback;

export function normalizeStarterLimits(value: unknown, defaults = STARTER_LIMITS): StarterLimits {
  const raw = asRecord(value);
  const anonLimit = asCount(raw.anonLimit, defaults.anonLimit);
  return {
    anonLimit,
    accountLimit: Math.max(anonLimit, asCount(raw.accountLimit, defaults.accountLimit)),
    dailyLimit: asCount(raw.dailyLimit, defaults.dailyLimit),
    anonCostCapUsd: asCap(raw.anonCostCapUsd, defaults.anonCostCapUsd),
    accountCostCapUsd: asCap(raw.accountCostCapUsd, defaults.accountCostCapUsd),
  };
}

/** The engine's limits, shared by all parts of the page. */
const store = createStore<StarterLimits>(STARTER_LIMITS);

export const getStarterLimits = store.get;
export const setStarterLimits = (limits: StarterLimits): void => store.set(limits);
export const useStarterLimits = (): StarterLimits => useStore(store, (limits) => limits);

export const formatUsd = (amount: number): string => `$${amount.toFixed(2)}`;
