import { uiLocale } from '../i18n/translate';

/** Sizes, counts and times of the storage screens. A value that is not known shows as a dash. */
type Known = number | null | undefined;

const dash = '—';
const isKnown = (value: Known): value is number => Number.isFinite(value);

const formatNumber = (value: number, digits: number, locale: string): string =>
  value.toLocaleString(locale, { maximumFractionDigits: digits });

export function formatBytes(value: Known, locale = uiLocale()): string {
  if (!isKnown(value)) return dash;
  if (Math.abs(value) < 1024) return `${formatNumber(value, 0, locale)} B`;
  const units = ['KB', 'MB', 'GB', 'TB'];
  let size = value / 1024;
  let unit = 0;
  while (Math.abs(size) >= 1024 && unit < units.length - 1) {
    size /= 1024;
    unit += 1;
  }
  return `${formatNumber(size, Math.abs(size) < 100 ? 1 : 0, locale)} ${units[unit]}`;
}

export const compactNumberText = (value: Known, locale = uiLocale()): string =>
  isKnown(value)
    ? value.toLocaleString(locale, { notation: 'compact', maximumFractionDigits: 1 })
    : dash;

export const formatPercent = (value: Known, locale = uiLocale()): string =>
  isKnown(value) ? `${formatNumber(value, 1, locale)}%` : dash;

export function formatDateTime(
  value: string | number | null | undefined,
  locale = uiLocale(),
): string | null {
  if (value === null || value === undefined || value === '') return null;
  const date = new Date(value);
  if (Number.isNaN(date.getTime())) return null;
  return date.toLocaleString(locale, {
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}
