import { asRecord, isNonBlankText, numberOrNull, oneOf } from '../../engine/records/coerce';

const PLANS = ['starter_anon', 'starter_account', 'byo', 'full_29', 'full_49'] as const;
type Plan = (typeof PLANS)[number];
const AI_MODES = ['starter', 'byo', 'managed'] as const;

/** What a Tolva account may use besides its free messages. */
export interface StarterEntitlement {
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
export function parseStarterEntitlement(value: unknown, tier: string): StarterEntitlement {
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
