import { asRecord, isNumber, isRecord, type RawRecord } from '../engine/records/coerce';

/** What a guest may spend, as far as the answers of the engine have told it. */
export interface LimitRecord {
  unit: 'tokens' | 'usd';
  /** False while nothing has told the unit and dollars are assumed. */
  unitKnown: boolean;
  label?: string;
  /** Null: no limit. */
  cap?: number | null;
  used?: number;
  /** From 0 to 100. */
  pct?: number;
  period?: string;
  /** The share of the owner's own quota at which the guest has to pause. */
  stopPct?: number | null;
}

const clamp = (value: number, most: number) => Math.min(most, Math.max(0, value));

function text(value: unknown, most: number): string | undefined {
  return (typeof value === 'string' && value.trim().slice(0, most)) || undefined;
}

const number = (value: unknown) => (isNumber(value) ? value : undefined);
const numberOrNone = (value: unknown) => (value === null ? null : number(value));

type Given<T> = { [Name in keyof T]?: Exclude<T[Name], undefined> };

/** Only what is known, so that it can be laid over something older. */
export const known = <T extends object>(fields: T): Given<T> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as Given<T>;

function unitOf(told: string | undefined, label = ''): LimitRecord['unit'] | undefined {
  const unit = told?.toLowerCase();
  if (unit === 'tokens' || unit === 'usd') return unit;
  if (/token|токен/i.test(label)) return 'tokens';
  return /\$|usd|доллар/i.test(label) ? 'usd' : undefined;
}

/** Reads the limit out of an invite, a lease or the record of a bot. */
export function normalizeLimit(record: unknown): LimitRecord | undefined {
  if (!isRecord(record)) return undefined;
  const nested: RawRecord = asRecord(record.sponsorship);
  const read = (name: string) => {
    const value = record[name] ?? nested[name];
    return value === undefined && record[name] === null ? null : value;
  };
  const label = text(read('limit_label'), 60);
  const unit = unitOf(text(read('cap_unit'), 12), label);
  const pct = number(read('usage_pct'));
  const limit = known({
    label,
    cap: numberOrNone(read('cap_amount')),
    used: number(read('used_amount')),
    pct: pct === undefined ? undefined : clamp(pct, 100),
    stopPct: numberOrNone(read('sponsor_quota_stop_pct')),
  });
  if (!unit && Object.keys(limit).length === 0) return undefined;
  const period = text(read('cap_period'), 12);
  return {
    unit: unit ?? 'usd',
    unitKnown: unit !== undefined,
    ...limit,
    ...(period && { period }),
  };
}

function update(old: LimitRecord, next: LimitRecord): LimitRecord {
  if (old.unitKnown && next.unitKnown && old.unit !== next.unit) return next;
  const { unit, unitKnown } = next.unitKnown ? next : old;
  const { label, pct, used, ...rest } = old;
  const hasNewCap = next.cap !== undefined && next.cap !== old.cap;
  const hasNewAmount = next.used !== undefined || next.cap !== undefined;
  // A share belongs to its amounts and a label to its cap: what is told without them is newer.
  const kept = known({
    label: hasNewCap || unit !== old.unit ? undefined : label,
    pct: hasNewAmount ? undefined : pct,
    used: next.pct === undefined ? used : undefined,
  });
  return { ...rest, ...kept, ...next, unit, unitKnown };
}

/** The later records tell the newer facts. */
export function mergeLimits(...records: (LimitRecord | undefined)[]): LimitRecord | undefined {
  let merged: LimitRecord | undefined;
  for (const next of records) merged = merged && next ? update(merged, next) : (next ?? merged);
  return merged;
}

export function limitUsedAmount({ unit, cap, used, pct }: LimitRecord): number | undefined {
  if (used !== undefined || !isNumber(cap) || pct === undefined) return used;
  return unit === 'tokens' ? Math.round((cap * pct) / 100) : Math.round(cap * pct) / 100;
}

/** From 0 to 1; null where it cannot be told. */
export function limitFraction(limit: LimitRecord | undefined): number | null {
  if (!limit || limit.cap === null) return null;
  const { cap, used, pct } = limit;
  if (pct !== undefined) return pct / 100;
  return cap && cap > 0 && used !== undefined ? clamp(used / cap, 1) : null;
}

/** How close the limit is. */
export function limitState(fraction: number | null): 'ok' | 'low' | 'out' {
  if (fraction === null || fraction < 0.8) return 'ok';
  return fraction < 1 ? 'low' : 'out';
}

/** Whether there is anything to say of a limit beside the other lines of an invite. */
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

/** Reads the refusal with which an owner's subscription protects itself; null for any other. */
export function parseQuotaProtected(error: string | null): QuotaProtected | null {
  if (!error?.includes('ERR_SPONSOR_QUOTA_PROTECTED')) return null;
  const figure = (name: string) => {
    const [, found] = new RegExp(`"?${name}"?\\s*[:=]\\s*(\\d+(?:\\.\\d+)?)`).exec(error) ?? [];
    return found === undefined ? undefined : Number(found);
  };
  return known({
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
