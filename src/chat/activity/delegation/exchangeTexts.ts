/*
 * Translates the state of an exchange into a lower-case text for a pill or a capitalised one for
 * the dialog.
 */
import { translate } from '../../../i18n/translate';
import type { ExchangeState } from './exchanges';

/**
 * The Record type makes the compiler demand a text for every state.
 */
const labels: Record<ExchangeState, string> = {
  working: 'работает…',
  queued: 'в очереди…',
  waiting: 'ждёт ответа…',
  'needs-you': 'ждёт вашего ответа',
  done: 'готово',
  failed: 'ошибка',
};

const titles: Record<ExchangeState, string> = {
  working: 'Работает',
  queued: 'В очереди',
  waiting: 'Ждёт ответа',
  'needs-you': 'Ждёт вашего ответа',
  done: 'Готово',
  failed: 'Ошибка',
};

export const exchangeStateLabel = (state: ExchangeState): string => translate(labels[state]);
export const exchangeStateTitle = (state: ExchangeState): string => translate(titles[state]);
