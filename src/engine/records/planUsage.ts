/*
 * Converts a response about subscription limits into a PlanUsage with a check time and a list of
 * accounts. normalizePlanUsage picks the list, readAccount converts its items, and
 * normalizeUsageWindow converts the two windows of an account. Several fields are looked up under
 * two names, the first of which wins unless it is null or missing.
 */
import {
  asCleanText,
  asLabel,
  asList,
  asRecord,
  asSentText,
  collect,
  hasFields,
  isNumber,
  nonEmptyText,
  numberOrNull,
  parseTimestamp,
  type RawRecord,
} from './coerce';
import type { PlanUsage, PlanUsageAccount, UsageWindow } from './providerTypes';

/**
 * An explicit available flag decides. Without one, a window counts as available if a percentage is
 * known: { usedPercent: 40 } is available, but { available: false, usedPercent: 40 } is not.
 */
export function normalizeUsageWindow(value: unknown): UsageWindow | null {
  if (!hasFields(value)) return null;
  const usedPercent = numberOrNull(value.usedPercent);
  const remainingPercent = numberOrNull(value.remainingPercent);
  const isKnown = usedPercent !== null || remainingPercent !== null;
  return {
    available: value.available === true || (value.available !== false && isKnown),
    usedPercent,
    remainingPercent,
    resetsAt: parseTimestamp(value.resetsAt),
  };
}

function readError(raw: RawRecord): string | null {
  if (raw.ok !== false && !nonEmptyText(raw.error)) return null;
  return asLabel(raw.error, 'Данные о лимитах подписки сейчас недоступны');
}

function readAccount(item: unknown): PlanUsageAccount | null {
  const raw = asRecord(item);
  const id = nonEmptyText(raw.id ?? raw.instanceId);
  if (id === null) return null;
  return {
    id,
    name: asCleanText(raw.name ?? raw.displayName, id),
    driver: asSentText(raw.driver ?? raw.driverKind),
    plan: nonEmptyText(raw.plan),
    error: readError(raw),
    fiveHour: normalizeUsageWindow(raw.fiveHour),
    weekly: normalizeUsageWindow(raw.weekly),
  };
}

export function normalizePlanUsage(response: unknown): PlanUsage {
  const raw = asRecord(response);
  // The raw list decides, before unusable items are dropped. If providers holds a single item
  // without an ID, accounts is not used and the result is empty.
  const hasProviders = asList(raw.providers).length > 0;
  const checkedAt = parseTimestamp(raw.fetchedAt) ?? raw.checkedAt;
  return {
    checkedAt: isNumber(checkedAt) ? checkedAt : Date.now(),
    accounts: collect(hasProviders ? raw.providers : raw.accounts, readAccount),
  };
}
