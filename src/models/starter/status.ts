import {
  asRecord,
  hasFields,
  isNonBlankText,
  isNumber,
  numberOrNull,
  oneOf,
} from '../../engine/records/coerce';
import { loadStarterCatalog, STARTER_INSTANCE_ID, type StarterCatalog } from './catalog';
import { getStarterLimits } from './limits';
import { parseStarterSignals, type StarterSignals } from './signals';
import { starterFetch } from './starterApi';

const PLANS = ['starter_anon', 'starter_account', 'byo', 'full_29', 'full_49'] as const;
type Plan = (typeof PLANS)[number];
const AI_MODES = ['starter', 'byo', 'managed'] as const;

/** What a Tolva account may use besides its free messages. */
interface StarterEntitlement {
  accountId: string | null;
  plan: Plan;
  aiMode: (typeof AI_MODES)[number];
  cloudComputer: 'none' | 'eligible' | 'provisioned';
  monthlyAiCapUsd: number | null;
  status: 'active' | 'soft_suspended' | 'preview_waitlist';
  updatedAt: number | null;
}

function getAiMode(plan: Plan): StarterEntitlement['aiMode'] {
  if (plan === 'byo') return 'byo';
  return plan.startsWith('full') ? 'managed' : 'starter';
}

/**
 * Parses what the account may use. If the engine sends no plan, it follows from the tier of the
 * free allowance.
 */
function parseStarterEntitlement(value: unknown, tier: string): StarterEntitlement {
  const raw = asRecord(value);
  const tierPlan = tier === 'free_account' ? 'starter_account' : oneOf(tier, PLANS);
  const plan = oneOf(raw.plan, PLANS) ?? tierPlan ?? 'starter_anon';
  return {
    accountId: isNonBlankText(raw.accountId) ? raw.accountId.trim() : null,
    plan,
    aiMode: oneOf(raw.aiMode, AI_MODES) ?? getAiMode(plan),
    cloudComputer: oneOf(raw.cloudComputer, ['eligible', 'provisioned']) ?? 'none',
    monthlyAiCapUsd: numberOrNull(raw.monthlyAiCapUsd),
    status: oneOf(raw.status, ['soft_suspended', 'preview_waitlist']) ?? 'active',
    updatedAt: numberOrNull(raw.updatedAt),
  };
}

const STARTER_PLANS = ['anon', 'free_account', 'byo', 'full_29', 'full_49'] as const;
export type StarterPlan = (typeof STARTER_PLANS)[number];

/** The used and the remaining part of the free allowance. */
export interface StarterAllowance {
  available: true;
  tier: StarterPlan;
  used: number;
  limit: number;
  remaining: number;
  dailyUsed: number;
  dailyLimit: number;
  dailyRemaining: number;
  dailyResetAtUtc: string | null;
  costUsedUsd: number;
  costCapUsd: number;
  instanceId: string;
  entitlement: StarterEntitlement;
  signals93: StarterSignals;
}

export interface StarterAbsence {
  available: false;
  reason: 'unsupported' | 'accounting_unavailable' | 'unavailable';
  entitlement: StarterEntitlement;
}

export type StarterStatus = StarterAllowance | StarterAbsence;

export type StarterPhase =
  'unavailable' | 'off' | 'anon' | 'anon_exhausted' | 'account' | 'complete' | 'daily_limit';

const starterUnavailable = (reason: StarterAbsence['reason']): StarterAbsence => ({
  available: false,
  reason,
  entitlement: parseStarterEntitlement({}, 'anon'),
});

const amount = (value: unknown, fallback: number): number =>
  isNumber(value) && value >= 0 ? value : fallback;

function countRemaining(used: unknown, limit: number, remaining: unknown) {
  const counted = Math.min(amount(used, 0), limit);
  return { used: counted, remaining: Math.min(limit, amount(remaining, limit - counted)) };
}

/**
 * Parses the user's allowance. Load the catalog first, because its limits replace values that are
 * missing in the response.
 */
export function parseStarterStatus(value: unknown): StarterStatus {
  const body = asRecord(value);
  const quota = hasFields(body.quota) ? body.quota : body;
  const tier = oneOf(quota.tier, STARTER_PLANS);
  if (!tier || !isNumber(quota.limit)) return starterUnavailable('unsupported');
  const limits = getStarterLimits();
  const isAccount = tier === 'free_account';
  const limit = amount(quota.limit, isAccount ? limits.accountLimit : limits.anonLimit);
  const dailyLimit = amount(quota.dailyLimit, limits.dailyLimit);
  const daily = countRemaining(quota.dailyUsed, dailyLimit, quota.dailyRemaining);
  const costCapUsd = isAccount ? limits.accountCostCapUsd : limits.anonCostCapUsd;
  return {
    available: true,
    tier,
    limit,
    ...countRemaining(quota.used, limit, quota.remaining),
    dailyLimit,
    dailyUsed: daily.used,
    dailyRemaining: daily.remaining,
    dailyResetAtUtc: isNonBlankText(quota.dailyResetAtUtc) ? quota.dailyResetAtUtc.trim() : null,
    costUsedUsd: amount(quota.costUsedUsd, 0),
    costCapUsd: amount(quota.costCapUsd, costCapUsd),
    instanceId:
      [body.instanceId, quota.instanceId].find(isNonBlankText)?.trim() ?? STARTER_INSTANCE_ID,
    entitlement: parseStarterEntitlement(body.entitlement, tier),
    signals93: parseStarterSignals(body),
  };
}

/** Loads the user's allowance. Never rejects. */
export async function loadStarterStatus(): Promise<StarterStatus> {
  try {
    const answer = await starterFetch('/api/tolva-starter/status');
    if (answer.ok) return parseStarterStatus(answer.body);
    return starterUnavailable(answer.status === 503 ? 'accounting_unavailable' : 'unavailable');
  } catch {
    return starterUnavailable('unavailable');
  }
}

/**
 * Loads the catalog and the user's allowance. If the engine grants no free messages, the
 * allowance is not requested.
 */
export async function loadStarter(): Promise<{ catalog: StarterCatalog; status: StarterStatus }> {
  const catalog = await loadStarterCatalog();
  const status = catalog.isRefused ? starterUnavailable('unsupported') : await loadStarterStatus();
  return { catalog, status };
}

/**
 * Whether free messages are counted for this user. They are not if the user has connected own
 * models.
 */
export const hasMessageLimit = (status: StarterStatus | null): status is StarterAllowance =>
  status?.available === true && (status.tier === 'anon' || status.tier === 'free_account');

/** The used part of the allowance in percent, or null if messages are not counted. */
export const usedPercent = (status: StarterStatus | null): number | null =>
  hasMessageLimit(status) && status.limit > 0
    ? Math.min(100, Math.round((status.used / status.limit) * 100))
    : null;

const isCostUsed = ({ costUsedUsd, costCapUsd }: StarterAllowance) => costUsedUsd >= costCapUsd;

/**
 * Returns how far the allowance is used up. The daily limit and the cost limit apply only to
 * signed-in users.
 */
export function starterPhase(status: StarterStatus | null): StarterPhase {
  if (!status?.available) return 'unavailable';
  const { tier, remaining, dailyRemaining } = status;
  if (tier === 'anon') return remaining <= 0 ? 'anon_exhausted' : 'anon';
  if (tier !== 'free_account') return 'off';
  if (remaining <= 0 || isCostUsed(status)) return 'complete';
  return dailyRemaining <= 0 ? 'daily_limit' : 'account';
}

export const isExhausted = (phase: StarterPhase): boolean =>
  phase === 'anon_exhausted' || phase === 'complete' || phase === 'daily_limit';

/** Whether the cost limit was reached before the number of messages. */
export const isStarterCostCapReached = (status: StarterStatus): boolean =>
  status.available && status.tier === 'free_account' && isCostUsed(status) && status.remaining > 0;

export const isOnStarterModel = (
  status: StarterStatus | null,
  instanceId: string | undefined,
): boolean =>
  instanceId !== undefined &&
  instanceId === (status?.available ? status.instanceId : STARTER_INSTANCE_ID);

/**
 * Whether the bot cannot answer because the allowance is used up. Bots that use the user's own
 * model are never blocked.
 */
export const isStarterBlocked = (
  status: StarterStatus | null,
  instanceId: string | undefined,
): boolean =>
  status?.available === true &&
  isOnStarterModel(status, instanceId) &&
  isExhausted(starterPhase(status));
