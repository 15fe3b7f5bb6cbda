import { translate } from '../../../i18n/translate';

/** The number of days to export, counted back from today, or the whole conversation. */
export type Period = number | 'all';

export const MAX_DAYS = 365;
export const PERIODS: readonly Period[] = [1, 3, 7, 14, 30, 'all'];

/** Converts the value of a number field to a period that the engine accepts. */
export const parseDays = (value: string): number =>
  Math.min(MAX_DAYS, Math.max(1, Math.floor(Number(value)) || 1));

export function presetLabel(period: Period): string {
  if (period === 'all') return translate('Весь диалог');
  if (period === 1) return translate('Последний день');
  return translate('Последние {value0} дн.', { value0: period });
}

export function periodLabel(period: Period): string {
  if (period === 'all') return translate('Весь диалог');
  return period === 1 ? translate('1 день') : translate('{value0} дней', { value0: period });
}
