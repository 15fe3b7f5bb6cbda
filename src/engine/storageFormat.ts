/*
 * Turns sizes, counts, percentages and times into text for a locale, by default that of the
 * interface. The number functions share `isKnown`, which also refuses NaN and infinity, while
 * `formatDateTime` returns null for what it cannot show.
 */
import { formatTime } from '../i18n/formatTime';
import { isUsableTime } from '../i18n/isUsableTime';
import { translate, uiLocale } from '../i18n/translate';

/**
 * The functions in this file format values for the storage screens. Unknown values appear as a
 * dash.
 */
type OptionalNumber = number | null | undefined;

const dash = '—';
const isKnown = (value: OptionalNumber): value is number => Number.isFinite(value);

const formatNumber = (value: number, digits: number, locale: string): string =>
  value.toLocaleString(locale, { maximumFractionDigits: digits });

const inUnits = [
  (value0: string) => translate('{value0} Б', { value0 }),
  (value0: string) => translate('{value0} КБ', { value0 }),
  (value0: string) => translate('{value0} МБ', { value0 }),
  (value0: string) => translate('{value0} ГБ', { value0 }),
  (value0: string) => translate('{value0} ТБ', { value0 }),
];

export function formatBytes(value: OptionalNumber, locale = uiLocale()): string {
  if (!isKnown(value)) return dash;
  let size = value;
  let unit = 0;
  // `unit` counts the divisions and serves as the index in `inUnits`: 1536 becomes 1.5 with unit
  // 1. The second condition keeps the index inside the list for sizes beyond the last unit.
  while (Math.abs(size) >= 1024 && unit < inUnits.length - 1) {
    size /= 1024;
    unit += 1;
  }
  // Whole bytes need no decimals, and neither do numbers with three digits before the point.
  const digits = unit > 0 && Math.abs(size) < 100 ? 1 : 0;
  return inUnits[unit]?.(formatNumber(size, digits, locale)) ?? dash;
}

export const compactNumberText = (value: OptionalNumber, locale = uiLocale()): string =>
  isKnown(value)
    ? value.toLocaleString(locale, { notation: 'compact', maximumFractionDigits: 1 })
    : dash;

export const formatPercent = (value: OptionalNumber, locale = uiLocale()): string =>
  isKnown(value) ? `${formatNumber(value, 1, locale)}%` : dash;

export function formatDateTime(
  value: string | number | null | undefined,
  locale = uiLocale(),
): string | null {
  // `new Date(null)` would give the start of 1970, so null has to be caught before the conversion.
  if (value === null || value === undefined || value === '') return null;
  const at = new Date(value).getTime();
  if (!isUsableTime(at)) return null;
  const day = { day: 'numeric', month: 'short', year: 'numeric' } as const;
  return formatTime(at, { ...day, hour: '2-digit', minute: '2-digit' }, locale);
}
