import { compactNumberText } from '../../engine/storageFormat';
import { dateKey } from '../../i18n/formatTime';
import { uiLocale } from '../../i18n/translate';

/** An amount that nobody knows shows as a dash. */
export const formatSpendUsd = (amount: number | null, locale = uiLocale()): string =>
  amount === null ? '—' : amount.toLocaleString(locale, { style: 'currency', currency: 'USD' });

export const formatTokenCount = (count: number, locale = uiLocale()): string =>
  count < 10_000
    ? count.toLocaleString(locale, { maximumFractionDigits: 1 })
    : compactNumberText(count, locale);

/** The last seven days begin here. */
export const usageRangeStart = (now = new Date()): string =>
  dateKey(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 6));
