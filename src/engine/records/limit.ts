import { asRecord, isNumber, isRecord, type RawRecord, shortText } from './coerce';
import { known } from './take';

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

const number = (value: unknown) => (isNumber(value) ? value : undefined);
const numberOrNone = (value: unknown) => (value === null ? null : number(value));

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
  const label = shortText(read('limit_label'), 60);
  const unit = unitOf(shortText(read('cap_unit'), 12), label);
  const pct = number(read('usage_pct'));
  const limit = known({
    label,
    cap: numberOrNone(read('cap_amount')),
    used: number(read('used_amount')),
    pct: pct === undefined ? undefined : Math.min(100, Math.max(0, pct)),
    stopPct: numberOrNone(read('sponsor_quota_stop_pct')),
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
