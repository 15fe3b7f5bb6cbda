/*
 * Turns a byte count into localized text, in whole kilobytes up to one megabyte and in megabytes
 * above.
 */
import { translate, uiLocale } from '../../i18n/translate';

const megabyte = 1024 * 1024;

export function formatFileSize(bytes: number | undefined): string {
  if (bytes === undefined) return '';
  if (bytes <= megabyte) {
    // For 300 bytes the rounding gives 0, which is raised to 1.
    return translate('{value0} КБ', { value0: Math.max(1, Math.round(bytes / 1024)) });
  }
  const options = { minimumFractionDigits: 1, maximumFractionDigits: 1 };
  const size = (bytes / megabyte).toLocaleString(uiLocale(), options);
  return translate('{value0} МБ', { value0: size });
}
