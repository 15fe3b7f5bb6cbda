import {
  asList,
  asName,
  asRecord,
  asTrue,
  collect,
  isRecord,
  parseNumber,
  parseTime,
  type RawRecord,
  shortText,
} from './coerce';

/** Whether the accounts of an owner can answer for guests now, as the engine tells it. */

export type SubscriptionState = 'ready' | 'low' | 'exhausted' | 'sign_in_required' | 'offline';

export interface SponsorSubscription {
  instanceId: string;
  label: string;
  modelId: string | null;
  state: SubscriptionState;
  /** Of the owner's own quota, in whole percent. */
  remainingPct: number | null;
  resetsAt: number | null;
}

const LOW_PCT = 20;
const MOST = 40;

const words: Record<SubscriptionState, string> = {
  ready: 'ready ok active available online works working healthy',
  low: 'low low_quota warning near_limit',
  exhausted: 'exhausted quota_exhausted limit limited rate_limited empty out 0',
  sign_in_required:
    'sign_in_required signin_required reauth re_auth reauth_required login_required auth_required unauthenticated expired',
  offline: 'offline device_offline computer_offline unreachable disconnected',
};
const stateOfWord = new Map(
  Object.entries(words).flatMap(([state, list]) =>
    list.split(' ').map((word) => [word, state as SubscriptionState] as const),
  ),
);

const readState = (word: unknown): SubscriptionState | undefined =>
  stateOfWord.get(
    (asName(word) ?? '')
      .trim()
      .toLowerCase()
      .replace(/[\s-]+/g, '_'),
  );

const firstText = (...values: unknown[]): string | null =>
  values.map((value) => shortText(value)).find(Boolean) ?? null;

const isGiven = (value: unknown) => value !== undefined && value !== null;

/** 0.15 and 15 are the same share; 1 is one percent. */
function readPercent(value: unknown): number | null {
  const number = parseNumber(value);
  if (number === null) return null;
  const percent = number > 0 && number < 1 ? number * 100 : number;
  return Math.min(100, Math.max(0, Math.round(percent)));
}

function readRemaining(row: RawRecord, quota: RawRecord): number | null {
  const told = [
    row.remaining_pct,
    row.quota_remaining_pct,
    row.left_pct,
    quota.remaining_pct,
    quota.left_pct,
  ].find(isGiven);
  if (told !== undefined) return readPercent(told);
  const used = readPercent(row.used_pct ?? quota.used_pct);
  return used === null ? null : 100 - used;
}

function stateFrom(remainingPct: number | null, isSignedIn = true): SubscriptionState {
  if (!isSignedIn) return 'sign_in_required';
  if (remainingPct === null || remainingPct > LOW_PCT) return 'ready';
  return remainingPct > 0 ? 'low' : 'exhausted';
}

/** Subscriptions that are signed in on a computer alone cannot pay for guests yet. */
const isOfComputer = (row: RawRecord): boolean => {
  const place = firstText(row.source, row.subscription_source, row.kind, row.location);
  return place
    ? /local|computer|device|mac|win|desktop/i.test(place)
    : isGiven(row.device_id ?? row.sponsor_device_id);
};

function readSubscription(value: unknown): SponsorSubscription | null {
  const row = asRecord(value);
  const quota = asRecord(row.quota);
  const instanceId = firstText(row.instance_id, row.instanceId, row.sponsor_instance_id);
  if (!instanceId || isOfComputer(row)) return null;
  const remainingPct = readRemaining(row, quota);
  const told = readState(row.status ?? row.state ?? quota.status);
  return {
    instanceId,
    label: firstText(row.display_name, row.label, row.provider_label, row.name) ?? instanceId,
    modelId: firstText(row.model_id, row.default_model_id, row.model),
    state: told ?? stateFrom(remainingPct, row.authenticated !== false),
    remainingPct,
    resetsAt: parseTime(row.resets_at ?? row.reset_at ?? quota.resets_at ?? quota.reset_at),
  };
}

/** What the engine tells of each account, the first row of each. */
export function normalizeSubscriptions(answer: RawRecord): SponsorSubscription[] {
  const { subscriptions, items, data, rows } = answer;
  const list = [subscriptions, items, data, rows].find(Array.isArray);
  const seen = new Set<string>();
  return collect(
    asList(list),
    (row) => {
      const subscription = readSubscription(row);
      if (!subscription || seen.has(subscription.instanceId)) return null;
      seen.add(subscription.instanceId);
      return subscription;
    },
    MOST,
  );
}

export interface SubscriptionTest {
  works: boolean;
  state: SubscriptionState;
  remainingPct: number | null;
}

export function normalizeSubscriptionTest(answer: RawRecord): SubscriptionTest {
  const { works, working, success, result, reason, code, error } = answer;
  const quota = isRecord(answer.quota) ? answer.quota.remaining_pct : undefined;
  const remainingPct = readPercent(answer.remaining_pct ?? answer.quota_remaining_pct ?? quota);
  const told = [works, working, success].find((one) => typeof one === 'boolean');
  const isGood =
    told ?? (shortText(result) ? /^(ok|works|ready)$/i.test(String(result).trim()) : null);
  const state =
    readState(answer.status ?? answer.state) ??
    (isGood === false ? readState(reason ?? code ?? error) : undefined) ??
    stateFrom(remainingPct);
  const isOk = isGood === null ? state === 'ready' || state === 'low' : asTrue(isGood);
  // What answers is neither used up nor away.
  const isContradicted = isOk && (state === 'exhausted' || state === 'offline');
  return { works: isOk, state: isContradicted ? 'ready' : state, remainingPct };
}
