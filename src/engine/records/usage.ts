/*
 * Converts the engine's answers about token usage and spending caps into typed records, and passes
 * on the normalizers for plans and server limits from their own modules. A report is built from
 * groups, and its unbilled token count can be derived from them, so the groups are read first. The
 * caps answer combines the active limits, the limits per bot and the values pinned by the server
 * environment, which share one reader for spend limits. Malformed input leads to defaults or
 * absent keys.
 */
import {
  asLabel,
  asName,
  asNumber,
  asRecord,
  asSentText,
  asTrue,
  collect,
  collectEntries,
  nonEmptyText,
  numberOrNull,
  oneOf,
} from './coerce';
import { copyIds, copyNumbers } from './copyFields';
import type {
  SpendLimits,
  UsageCap,
  UsageCaps,
  UsageGroup,
  UsageGrouping,
  UsageReport,
} from './providerTypes';

export { normalizePlanUsage, normalizeUsageWindow } from './planUsage';
export { defaultServerLimits, normalizeServerLimits } from './serverLimits';

const stopRules = ['everything', 'unattended'] as const;

/**
 * Also reads the total of a report. A group counts as billed if the engine says so or if
 * billableUsd is neither null nor 0. Without a sent barTokens, the bar shows uncached input plus
 * output: input 100, cachedInput 30 and output 10 give 80.
 */
export function normalizeUsageGroup(value: unknown): UsageGroup {
  const raw = asRecord(value);
  const input = asNumber(raw.input);
  const output = asNumber(raw.output);
  const cachedInput = asNumber(raw.cachedInput);
  const billableUsd = numberOrNull(raw.billableUsd);
  return {
    key: asSentText(raw.key),
    label: asLabel(raw.label, 'Без названия'),
    turns: asNumber(raw.turns),
    input,
    output,
    cachedInput,
    costUsd: numberOrNull(raw.costUsd),
    billableUsd,
    isBilled: raw.billed === true || Boolean(billableUsd),
    isUnpriced: raw.unpriced === true,
    barTokens: asNumber(raw.barTokens, Math.max(0, input - cachedInput) + output),
  };
}

export function normalizeUsageReport(response: unknown, groupBy: UsageGrouping): UsageReport {
  const raw = asRecord(response);
  const notBilled = asRecord(raw.notBilled);
  // Without a currency the whole billing record is null, so a reader of billing can rely on a
  // currency being there.
  const currency = nonEmptyText(asRecord(raw.billing).currency);
  const groups = collect(raw.groups, normalizeUsageGroup);
  // Fallback for an engine that sends no unbilled token count. Two groups with 10 and 5 bar
  // tokens, of which the second is billed, give 10.
  const freeTokens = groups
    .filter(({ isBilled }) => !isBilled)
    .reduce((sum, { barTokens }) => sum + barTokens, 0);
  return {
    from: asSentText(raw.from),
    to: asSentText(raw.to),
    groupBy,
    groups,
    total: normalizeUsageGroup(raw.total),
    notBilled: {
      usd: asNumber(notBilled.usd),
      turns: asNumber(notBilled.turns),
      tokens: asNumber(notBilled.tokens, freeTokens),
    },
    billing: currency ? { currency } : null,
  };
}

/**
 * Starts from an empty record so that a limit that was not sent stays absent. An absent limit must
 * remain distinguishable from a limit of 0.
 */
function readSpendLimits(value: unknown): SpendLimits {
  const limits: SpendLimits = {};
  copyNumbers(limits, asRecord(value), ['dailyUsd', 'monthlyUsd', 'dailyTokens', 'monthlyTokens']);
  return limits;
}

/**
 * An unknown scope, period or unit does not reject the cap: it falls back to 'server', 'day' or
 * 'usd'.
 */
function readCap(item: unknown): UsageCap {
  const raw = asRecord(item);
  const cap: UsageCap = {
    id: asSentText(raw.id),
    scope: raw.scope === 'bot' ? 'bot' : 'server',
    period: raw.period === 'month' ? 'month' : 'day',
    unit: raw.unit === 'tokens' ? 'tokens' : 'usd',
    limit: asNumber(raw.limit),
    used: asNumber(raw.used),
    percent: asNumber(raw.percent),
    warn: asTrue(raw.warn),
    reached: asTrue(raw.reached),
    resetsAt: asNumber(raw.resetsAt),
  };
  copyIds(cap, raw, ['botId']);
  return cap;
}

export function normalizeUsageCaps(response: unknown): UsageCaps {
  const raw = asRecord(response);
  const env = asRecord(raw.env);
  const pinned = asRecord(env.values);
  // Null for an unknown rule, in which case the spread below adds no key. The rules outside env
  // fall back to 'unattended' instead, because they need a value.
  const pinnedStops = oneOf(pinned.stops, stopRules);
  return {
    stops: raw.stops === 'everything' ? 'everything' : 'unattended',
    savedStops: raw.savedStops === 'everything' ? 'everything' : 'unattended',
    server: readSpendLimits(raw.server),
    bots: collectEntries(raw.bots, readSpendLimits),
    env: {
      stops: asTrue(env.stops),
      server: collect(env.server, asName),
      values: {
        ...(pinnedStops && { stops: pinnedStops }),
        server: readSpendLimits(pinned.server),
      },
    },
    caps: collect(raw.caps, readCap),
  };
}
