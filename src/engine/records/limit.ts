import { asRecord, isNumber, isRecord, type RawRecord, shortText } from './coerce';
import { omitUndefined } from './copyFields';

/** What a guest may spend, as far as the engine has reported it. */
export interface LimitRecord {
  unit: 'tokens' | 'usd';
  /** False if the engine has not sent the unit and dollars are assumed. */
  unitKnown: boolean;
  label?: string;
  /** Null means no limit. */
  cap?: number | null;
  used?: number;
  /** From 0 to 100. */
  pct?: number;
  period?: string;
  /** The guest is paused when the owner's own quota reaches this percentage. */
  stopPct?: number | null;
}

const optionalNumber = (value: unknown) => (isNumber(value) ? value : undefined);
const optionalNumberOrNull = (value: unknown) => (value === null ? null : optionalNumber(value));

function detectUnit(sentUnit: string | undefined, label = ''): LimitRecord['unit'] | undefined {
  const unit = sentUnit?.toLowerCase();
  if (unit === 'tokens' || unit === 'usd') return unit;
  if (/token|токен/i.test(label)) return 'tokens';
  return /\$|usd|доллар/i.test(label) ? 'usd' : undefined;
}

/** Accepts an invite, a lease or the record of a bot. */
export function normalizeLimit(record: unknown): LimitRecord | undefined {
  if (!isRecord(record)) return undefined;
  const nested: RawRecord = asRecord(record.sponsorship);
  const read = (name: string) => {
    const value = record[name] ?? nested[name];
    return value === undefined && record[name] === null ? null : value;
  };
  const label = shortText(read('limit_label'), 60);
  const unit = detectUnit(shortText(read('cap_unit'), 12), label);
  const pct = optionalNumber(read('usage_pct'));
  const limit = omitUndefined({
    label,
    cap: optionalNumberOrNull(read('cap_amount')),
    used: optionalNumber(read('used_amount')),
    pct: pct === undefined ? undefined : Math.min(100, Math.max(0, pct)),
    stopPct: optionalNumberOrNull(read('sponsor_quota_stop_pct')),
  });
  if (!unit && Object.keys(limit).length === 0) return undefined;
  const period = shortText(read('cap_period'), 12);
  return {
    unit: unit ?? 'usd',
    unitKnown: unit !== undefined,
    ...limit,
    ...(period && { period }),
  };
}
