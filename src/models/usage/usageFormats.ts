import { compactNumberText } from '../../engine/storageFormat';
import { uiLocale } from '../../i18n/translate';

/** An amount that nobody knows shows as a dash. */
export const formatSpendUsd = (amount: number | null, locale = uiLocale()): string =>
  amount === null ? '—' : amount.toLocaleString(locale, { style: 'currency', currency: 'USD' });

export const formatTokenCount = (count: number, locale = uiLocale()): string =>
  count < 10_000
    ? count.toLocaleString(locale, { maximumFractionDigits: 1 })
    : compactNumberText(count, locale);

/** A day of this device as date fields write it. */
function dateKey(day: Date): string {
  const parts = [day.getFullYear(), day.getMonth() + 1, day.getDate()];
  return parts.map((part) => String(part).padStart(2, '0')).join('-');
}

export const todayDateKey = (now = new Date()): string => dateKey(now);

/** The last seven days begin here. */
export const usageRangeStart = (now = new Date()): string =>
  dateKey(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 6));
