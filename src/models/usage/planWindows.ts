import type { PlanUsage, PlanUsageAccount, UsageWindow } from '../../engine/records/providerTypes';

interface Family {
  id: string;
  label: string;
  pattern: RegExp;
}

/**
 * Groups accounts by their provider, because an account without usage data shows that of another
 * account of the same family. The first matching pattern counts.
 */
const families: Family[] = [
  { id: 'gemini', label: 'Gemini', pattern: /gemini|antigravity|google|neon/i },
  { id: 'openai', label: 'Codex', pattern: /codex|openai|chatgpt|\bgpt/i },
  { id: 'claude', label: 'Claude', pattern: /claude|anthropic/i },
  { id: 'grok', label: 'Grok', pattern: /grok|xai\b|\bx\.ai\b/i },
  { id: 'kimi', label: 'Kimi', pattern: /kimi|moonshot/i },
  { id: 'qwen', label: 'Qwen', pattern: /qwen/i },
  { id: 'deepseek', label: 'DeepSeek', pattern: /deepseek/i },
  { id: 'mistral', label: 'Mistral', pattern: /mistral/i },
  { id: 'ollama', label: 'Ollama', pattern: /ollama/i },
];

/** Returns the family of the first name that has one, or else the first name itself. */
export function providerFamilyOf(...names: (string | null | undefined)[]): string | null {
  const validNames = names.filter(
    (name) => typeof name === 'string' && name.trim() !== '',
  ) as string[];
  for (const name of validNames) {
    const family = families.find(({ pattern }) => pattern.test(name));
    if (family) return family.id;
  }
  return validNames[0]?.trim().toLowerCase() ?? null;
}

const familyLabel = (id: string): string | undefined =>
  families.find((family) => family.id === id)?.label;

export interface ActiveModelRef {
  instanceId: string;
  driverKind: string | null;
  displayName: string | null;
}

interface UsedWindow {
  account: PlanUsageAccount;
  usedPercent: number;
  /** `usedPercent` limited to 0–100, for bars. */
  clamped: number;
  resetsAt: number | null;
}

type PickedWindow = UsedWindow & { window: 'weekly' | 'fiveHour' };

export type PlanWindowPick = { family: string; label: string } & (
  | { kind: 'unreported'; account: PlanUsageAccount | null }
  | ({ kind: 'window' } & PickedWindow)
);

export const clampPercent = (percent: number): number => Math.min(100, Math.max(0, percent));

export function windowUsedPercent(window: UsageWindow | null): number | null {
  if (!window?.available) return null;
  const { usedPercent, remainingPercent } = window;
  const used = usedPercent ?? (remainingPercent === null ? null : 100 - remainingPercent);
  return Number.isFinite(used) ? used : null;
}

const getInstanceFamily = ({ driverKind, instanceId, displayName }: ActiveModelRef) =>
  providerFamilyOf(driverKind, instanceId, displayName);

function accountMatchesInstance(
  { id, driver, name }: PlanUsageAccount,
  instance: ActiveModelRef,
): boolean {
  if (id === instance.instanceId) return true;
  const family = providerFamilyOf(driver, id, name);
  return family !== null && family === getInstanceFamily(instance);
}

function getUsedWindow(
  account: PlanUsageAccount,
  name: 'weekly' | 'fiveHour',
): PickedWindow | null {
  const window = account[name];
  const usedPercent = windowUsedPercent(window);
  if (usedPercent === null) return null;
  const resetsAt = window?.resetsAt ?? null;
  return { account, window: name, usedPercent, clamped: clampPercent(usedPercent), resetsAt };
}

/**
 * Compares usage windows: the periods of a week or five hours for which a subscription has a
 * limit. The weekly one has priority. Of two windows of the same kind, the fuller one has
 * priority.
 */
const hasPriority = (next: PickedWindow, picked: PickedWindow): boolean =>
  next.window === picked.window ? next.usedPercent > picked.usedPercent : next.window === 'weekly';

/**
 * Returns the usage window for a model: from its own account, or else from an account of the same
 * provider family.
 */
export function pickPlanWindow(
  usage: PlanUsage | null,
  active: ActiveModelRef,
): PlanWindowPick | null {
  if (!usage) return null;
  const { instanceId, displayName } = active;
  const family = getInstanceFamily(active) ?? instanceId;
  const own = usage.accounts.filter(({ id }) => id === instanceId);
  const accounts =
    own.length > 0 ? own : usage.accounts.filter((one) => accountMatchesInstance(one, active));
  const label = familyLabel(family) ?? accounts[0]?.name ?? displayName ?? instanceId;
  const [first, ...others] = accounts.flatMap(
    (account) => getUsedWindow(account, 'weekly') ?? getUsedWindow(account, 'fiveHour') ?? [],
  );
  if (!first) return { kind: 'unreported', family, label, account: accounts[0] ?? null };
  const picked = others.reduce((best, next) => (hasPriority(next, best) ? next : best), first);
  return { kind: 'window', family, ...picked, label: picked.account.name || label };
}

/** Returns the highest weekly usage of all accounts, and how many accounts report one. */
export function highestWeeklyUsage(
  usage: PlanUsage | null,
): (UsedWindow & { accounts: number }) | null {
  const weeks = usage?.accounts.flatMap((account) => getUsedWindow(account, 'weekly') ?? []) ?? [];
  const [first, ...others] = weeks;
  if (!first) return null;
  const highest = others.reduce((best, next) => (hasPriority(next, best) ? next : best), first);
  return { ...highest, accounts: weeks.length };
}
