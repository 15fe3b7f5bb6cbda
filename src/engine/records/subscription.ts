/*
 * Reads the accounts an owner could use to pay for guests, and the result of testing one of them.
 * Both paths reduce differing field names and spellings to one state and one whole percentage. A
 * state word that is recognized takes precedence; otherwise the state is derived from the
 * remaining quota. Lists are also stripped of repeated accounts and of accounts tied to a
 * computer, and are cut to a maximum length.
 */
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

/** Whether an owner's account can answer guests now, as the engine reports it. */

export type SubscriptionState = 'ready' | 'low' | 'exhausted' | 'sign_in_required' | 'offline';

export interface SponsorSubscription {
  instanceId: string;
  label: string;
  modelId: string | null;
  state: SubscriptionState;
  /** What is left of the owner's own quota, in whole percent. */
  remainingPct: number | null;
  /**
   * In milliseconds; 1_700_000_000 from the engine becomes 1_700_000_000_000.
   */
  resetsAt: number | null;
}

const LOW_PCT = 20;
const MAX_SUBSCRIPTIONS = 40;

/**
 * Words are separated by single spaces and must be in the form that `readState` produces: lower
 * case, with underscores. If a word stood in two lists, the later state would win.
 */
const stateWords: Record<SubscriptionState, string> = {
  ready: 'ready ok active available online works working healthy',
  low: 'low low_quota warning near_limit',
  exhausted: 'exhausted quota_exhausted limit limited rate_limited empty out 0',
  sign_in_required:
    'sign_in_required signin_required reauth re_auth reauth_required login_required auth_required unauthenticated expired',
  offline: 'offline device_offline computer_offline unreachable disconnected',
};
const stateByWord = new Map(
  Object.entries(stateWords).flatMap(([state, list]) =>
    list.split(' ').map((word) => [word, state as SubscriptionState] as const),
  ),
);

/**
 * 'Rate-Limited' becomes 'rate_limited' and gives 'exhausted'. An unknown word gives undefined, so
 * that callers can fall back to another source.
 */
const readState = (word: unknown): SubscriptionState | undefined =>
  stateByWord.get(
    (asName(word) ?? '')
      .trim()
      .toLowerCase()
      .replace(/[\s-]+/g, '_'),
  );

const firstText = (...values: unknown[]): string | null =>
  values.map((value) => shortText(value)).find(Boolean) ?? null;

const isDefined = (value: unknown) => value !== undefined && value !== null;

/** Values below 1 are fractions: 0.15 and 15 both mean 15 %. The value 1 means 1 %. */
function readPercent(value: unknown): number | null {
  const number = parseNumber(value);
  if (number === null) return null;
  const percent = number > 0 && number < 1 ? number * 100 : number;
  // '130' gives 100 and negative values give 0. Rounding turns 0.004, which is 0.4 %, into 0.
  return Math.min(100, Math.max(0, Math.round(percent)));
}

function readRemaining(row: RawRecord, quota: RawRecord): number | null {
  const sent = [
    row.remaining_pct,
    row.quota_remaining_pct,
    row.left_pct,
    quota.remaining_pct,
    quota.left_pct,
  ].find(isDefined);
  // Once a remaining value is present, the used value is not consulted, even if the remaining one
  // cannot be read.
  if (sent !== undefined) return readPercent(sent);
  // A used value of 85 leaves 15. Fractions work as well: 0.3 is read as 30 and leaves 70.
  const used = readPercent(row.used_pct ?? quota.used_pct);
  return used === null ? null : 100 - used;
}

/**
 * 21 is 'ready', 20 is 'low' and 0 is 'exhausted'. An unknown quota counts as 'ready', so a
 * missing number does not block an account.
 */
function stateFrom(remainingPct: number | null, isSignedIn = true): SubscriptionState {
  if (!isSignedIn) return 'sign_in_required';
  if (remainingPct === null || remainingPct > LOW_PCT) return 'ready';
  return remainingPct > 0 ? 'low' : 'exhausted';
}

/** Subscriptions that are signed in only on a computer cannot pay for guests yet. */
const isComputerOnly = (row: RawRecord): boolean => {
  // The first text found decides alone. The device ids matter only when there is none, so a row
  // with source 'cloud' and a device id is kept.
  const place = firstText(row.source, row.subscription_source, row.kind, row.location);
  return place
    ? /local|computer|device|mac|win|desktop/i.test(place)
    : isDefined(row.device_id ?? row.sponsor_device_id);
};

function readSubscription(value: unknown): SponsorSubscription | null {
  const row = asRecord(value);
  const quota = asRecord(row.quota);
  const instanceId = firstText(row.instance_id, row.instanceId, row.sponsor_instance_id);
  if (!instanceId || isComputerOnly(row)) return null;
  const remainingPct = readRemaining(row, quota);
  // The first of these that is not null is used, even if its word is unknown; the state then comes
  // from the quota and the sign-in flag.
  const sentState = readState(row.status ?? row.state ?? quota.status);
  return {
    instanceId,
    label: firstText(row.display_name, row.label, row.provider_label, row.name) ?? instanceId,
    modelId: firstText(row.model_id, row.default_model_id, row.model),
    state: sentState ?? stateFrom(remainingPct, row.authenticated !== false),
    remainingPct,
    resetsAt: parseTime(row.resets_at ?? row.reset_at ?? quota.resets_at ?? quota.reset_at),
  };
}

/** Returns the first row for each account. */
export function normalizeSubscriptions(response: RawRecord): SponsorSubscription[] {
  const { subscriptions, items, data, rows } = response;
  // Takes the first member that is an array, even an empty one.
  const list = [subscriptions, items, data, rows].find(Array.isArray);
  const seen = new Set<string>();
  return collect(
    asList(list),
    (row) => {
      // An id is marked as seen only after its row was accepted, so a skipped computer row does
      // not hide a later valid row for the same account.
      const subscription = readSubscription(row);
      if (!subscription || seen.has(subscription.instanceId)) return null;
      seen.add(subscription.instanceId);
      return subscription;
    },
    MAX_SUBSCRIPTIONS,
  );
}

export interface SubscriptionTest {
  works: boolean;
  state: SubscriptionState;
  remainingPct: number | null;
}

export function normalizeSubscriptionTest(response: RawRecord): SubscriptionTest {
  const { works, working, success, result, reason, code, error } = response;
  const quota = isRecord(response.quota) ? response.quota.remaining_pct : undefined;
  const remainingPct = readPercent(response.remaining_pct ?? response.quota_remaining_pct ?? quota);
  // The verdict has three values. A boolean wins; otherwise any result text other than ok, works
  // or ready means false, and no text means null.
  const sentResult = [works, working, success].find((one) => typeof one === 'boolean');
  const isGood =
    sentResult ?? (shortText(result) ? /^(ok|works|ready)$/i.test(String(result).trim()) : null);
  // The reason is searched for a state only after a failed test: 'reauth required' then gives
  // 'sign_in_required'.
  const state =
    readState(response.status ?? response.state) ??
    (isGood === false ? readState(reason ?? code ?? error) : undefined) ??
    stateFrom(remainingPct);
  // Without a verdict the state decides, so { state: 'offline' } alone means that the account does
  // not work.
  const isOk = isGood === null ? state === 'ready' || state === 'low' : asTrue(isGood);
  // An account that answers can be neither exhausted nor offline.
  const isContradicted = isOk && (state === 'exhausted' || state === 'offline');
  return { works: isOk, state: isContradicted ? 'ready' : state, remainingPct };
}
