/*
 * Collects the limits that are used up from three sources: plan usage of accounts, usage caps and
 * provider instances. Plans and caps come first because they carry reset times. An instance gives
 * only a reason code, so it is added just when its display name isn't listed yet.
 */
import type {
  PlanUsage,
  ProviderInstance,
  UsageCap,
  UsageWindow,
} from '../../../engine/records/providerTypes';

/** An exhausted limit that delays scheduled runs. */
export interface LimitReached {
  id: string;
  kind: 'plan' | 'cap' | 'instance';
  /** A display name, a bot id, or "server" for a cap on all bots. */
  provider: string;
  resetsAt: number | null;
}

/**
 * Null means that a percentage is unknown. It has to be excluded explicitly, because JavaScript
 * would treat null as 0 in the comparison with 0 and report an exhausted quota.
 */
export function isQuotaExhausted(window: UsageWindow | null): boolean {
  if (!window) return false;
  const { remainingPercent, usedPercent } = window;
  return (
    (remainingPercent !== null && remainingPercent <= 0) ||
    (usedPercent !== null && usedPercent >= 100)
  );
}

function getPlanLimits({ accounts }: PlanUsage): LimitReached[] {
  return accounts.flatMap(({ id, name, driver, fiveHour, weekly }) => {
    const exhausted = [fiveHour, weekly].filter(isQuotaExhausted);
    if (exhausted.length === 0) return [];
    // Drops windows without a reset time; a reset time of 0 would stay.
    const resets = exhausted.flatMap((window) => window?.resetsAt ?? []);
    // The account is usable again only when its last exhausted window resets, hence the maximum.
    // Math.max without arguments returns -Infinity, so an empty list has to become null first.
    const resetsAt = resets.length > 0 ? Math.max(...resets) : null;
    return [{ id: `plan:${id}`, kind: 'plan' as const, provider: name || driver, resetsAt }];
  });
}

const toCapLimit = ({ id, scope, botId, resetsAt }: UsageCap): LimitReached => ({
  id: `cap:${id}`,
  kind: 'cap',
  provider: scope === 'bot' ? (botId ?? 'bot') : 'server',
  resetsAt,
});

/** Lists all exhausted limits, each provider once. */
export function listLimitReached(
  planUsage: PlanUsage | null,
  caps: UsageCap[],
  instances: ProviderInstance[],
): LimitReached[] {
  const limits = [
    ...(planUsage ? getPlanLimits(planUsage) : []),
    ...caps.filter(({ reached }) => reached).map(toCapLimit),
  ];
  for (const { instanceId, displayName, reasonCode } of instances) {
    if (!/limit|quota|rate/i.test(reasonCode ?? '')) continue;
    // The list grows during this loop, so the check also catches an earlier instance with the same
    // display name.
    if (limits.some(({ provider }) => provider === displayName)) continue;
    const id = `instance:${instanceId}`;
    limits.push({ id, kind: 'instance', provider: displayName, resetsAt: null });
  }
  return limits;
}
