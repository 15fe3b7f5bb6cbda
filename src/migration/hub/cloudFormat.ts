import type { Language } from '../../i18n/translate';
import type { CloudTarget } from '../service/types';

const KB = 1024;
const MB = KB * KB;
const units = { en: ['B', 'KB', 'MB'], ru: ['Б', 'КБ', 'МБ'] };

export function formatTransferSize(bytes: number, language: Language): string {
  const [b, kb, mb] = units[language];
  if (bytes < KB) return `${bytes} ${b}`;
  if (bytes < MB) return `${Math.round(bytes / KB)} ${kb}`;
  return `${(bytes / MB).toFixed(1)} ${mb}`;
}

/** Shows the last four characters, which are enough to recognize the account. */
export const maskAccountId = (id: string): string =>
  id.length > 4 ? `•••${id.slice(-4)}` : '••••';

/**
 * An empty target account. It is used to estimate the size of the transfer before the real
 * account is known.
 */
export const NO_TARGET: CloudTarget = { account_id: '', workspace_label: '' };
