import type {
  PlanUsage,
  ProviderInstance,
  UsageCap,
  UsageWindow,
} from '../../../engine/records/providerTypes';

/** A limit that is used up, so that scheduled runs wait. */
export interface LimitReached {
  id: string;
  kind: 'plan' | 'cap' | 'instance';
  /** A name to show, the id of a bot, or "server" for all of them. */
  provider: string;
  resetsAt: number | null;
}

export function isQuotaExhausted(window: UsageWindow | null): boolean {
  if (!window) return false;
  const { remainingPercent, usedPercent } = window;
  return (
    (remainingPercent !== null && remainingPercent <= 0) ||
    (usedPercent !== null && usedPercent >= 100)
  );
}

function limitsOfPlans({ accounts }: PlanUsage): LimitReached[] {
  return accounts.flatMap(({ id, name, driver, fiveHour, weekly }) => {
    const exhausted = [fiveHour, weekly].filter(isQuotaExhausted);
    if (exhausted.length === 0) return [];
    const resets = exhausted.flatMap((window) => window?.resetsAt ?? []);
    const resetsAt = resets.length > 0 ? Math.max(...resets) : null;
    return [{ id: `plan:${id}`, kind: 'plan' as const, provider: name || driver, resetsAt }];
  });
}

const limitOfCap = ({ id, scope, botId, resetsAt }: UsageCap): LimitReached => ({
  id: `cap:${id}`,
  kind: 'cap',
  provider: scope === 'bot' ? (botId ?? 'bot') : 'server',
  resetsAt,
});

/** Every limit that keeps scheduled runs back, each provider once. */
export function listLimitReached(
  planUsage: PlanUsage | null,
  caps: UsageCap[],
  instances: ProviderInstance[],
): LimitReached[] {
  const limits = [
    ...(planUsage ? limitsOfPlans(planUsage) : []),
    ...caps.filter(({ reached }) => reached).map(limitOfCap),
  ];
  for (const { instanceId, displayName, reasonCode } of instances) {
    if (!/limit|quota|rate/i.test(reasonCode ?? '')) continue;
    if (limits.some(({ provider }) => provider === displayName)) continue;
    const id = `instance:${instanceId}`;
    limits.push({ id, kind: 'instance', provider: displayName, resetsAt: null });
  }
  return limits;
}
