import { isNumber } from '../engine/records/coerce';
import { omitUndefined } from '../engine/records/copyFields';
import type { LimitRecord } from '../engine/records/limit';

const clamp = (value: number, max: number) => Math.min(max, Math.max(0, value));

function mergeLimit(old: LimitRecord, next: LimitRecord): LimitRecord {
  if (old.unitKnown && next.unitKnown && old.unit !== next.unit) return next;
  const { unit, unitKnown } = next.unitKnown ? next : old;
  const { label, pct, used, ...rest } = old;
  const hasNewCap = next.cap !== undefined && next.cap !== old.cap;
  const hasNewAmount = next.used !== undefined || next.cap !== undefined;
  // Drops old values that no longer fit the new ones: the label after a new limit, the percentage
  // after new amounts, and the used amount after a new percentage.
  const kept = omitUndefined({
    label: hasNewCap || unit !== old.unit ? undefined : label,
    pct: hasNewAmount ? undefined : pct,
    used: next.pct === undefined ? used : undefined,
  });
  return { ...rest, ...kept, ...next, unit, unitKnown };
}

/** Merges several records of the same limit. Later records take precedence. */
export function mergeLimits(...records: (LimitRecord | undefined)[]): LimitRecord | undefined {
  let merged: LimitRecord | undefined;
  for (const next of records) merged = merged && next ? mergeLimit(merged, next) : (next ?? merged);
  return merged;
}

export function limitUsedAmount({ unit, cap, used, pct }: LimitRecord): number | undefined {
  if (used !== undefined || !isNumber(cap) || pct === undefined) return used;
  return unit === 'tokens' ? Math.round((cap * pct) / 100) : Math.round(cap * pct) / 100;
}

/** Returns the used part from 0 to 1, or null if it is unknown. */
export function limitFraction(limit: LimitRecord | undefined): number | null {
  if (!limit || limit.cap === null) return null;
  const { cap, used, pct } = limit;
  if (pct !== undefined) return pct / 100;
  return cap && cap > 0 && used !== undefined ? clamp(used / cap, 1) : null;
}

export function limitState(fraction: number | null): 'ok' | 'low' | 'out' {
  if (fraction === null || fraction < 0.8) return 'ok';
  return fraction < 1 ? 'low' : 'out';
}

/** Whether an invite needs a card for its limit. */
export const isLimitShown = (limit: LimitRecord | undefined): boolean =>
  limit !== undefined &&
  (limit.label !== undefined ||
    isNumber(limit.cap) ||
    (limit.cap === null && limit.unit === 'usd'));

interface QuotaProtected {
  stopPct?: number;
  currentPct?: number;
  retryAfterSec?: number;
}

/**
 * Parses the error that the engine returns when the owner's subscription has reached its reserved
 * part. Returns null for other errors.
 */
export function parseQuotaProtected(error: string | null): QuotaProtected | null {
  if (!error?.includes('ERR_SPONSOR_QUOTA_PROTECTED')) return null;
  const figure = (name: string) => {
    const [, found] = new RegExp(`"?${name}"?\\s*[:=]\\s*(\\d+(?:\\.\\d+)?)`).exec(error) ?? [];
    return found === undefined ? undefined : Number(found);
  };
  return omitUndefined({
    stopPct: figure('sponsor_quota_stop_pct'),
    currentPct: figure('current_quota_pct'),
    retryAfterSec: figure('retry_after_sec'),
  });
}

export function retryAfterParts(
  seconds: number | undefined,
): { hours: number; mins: number } | null {
  if (!isNumber(seconds) || seconds <= 0) return null;
  const minutes = Math.ceil(seconds / 60);
  return { hours: Math.floor(minutes / 60), mins: minutes % 60 };
}
