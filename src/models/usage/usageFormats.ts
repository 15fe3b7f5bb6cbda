import { compactNumberText } from '../../engine/storageFormat';
import { dateKey } from '../../i18n/formatTime';
import { translate, uiLocale } from '../../i18n/translate';

export const formatSpendUsd = (amount: number, locale = uiLocale()): string =>
  amount.toLocaleString(locale, { style: 'currency', currency: 'USD' });

/** Formats the cost of answers. If some prices are unknown, the text says "from". */
export function costText(amount: number | null, isUnpriced: boolean): string {
  if (amount === null) return '—';
  const formatted = formatSpendUsd(amount);
  return isUnpriced ? translate('от {value0}', { value0: formatted }) : formatted;
}

export const formatTokenCount = (count: number, locale = uiLocale()): string =>
  count < 10_000
    ? count.toLocaleString(locale, { maximumFractionDigits: 1 })
    : compactNumberText(count, locale);

/** Returns the first of the last seven days. */
export const usageRangeStart = (now = new Date()): string =>
  dateKey(new Date(now.getFullYear(), now.getMonth(), now.getDate() - 6));
