import type { BrowserState } from './types';

const texts: Record<BrowserState['phase'], string> = {
  live: 'Браузер · эфир',
  connecting: 'Подключаем…',
  reconnecting: 'Переподключаем…',
  waiting: 'Браузер запускается…',
  asleep: 'Компьютер спит',
  denied: 'Доступ к браузеру закрыт',
  busy: 'Слишком много окон смотрят браузер',
  none: 'Браузера пока нет',
  error: 'Браузер недоступен',
  idle: 'Браузер выключен',
};

/** What the browser does now, as a text to translate. */
export const browserPhaseText = ({
  phase,
  waitingReason,
}: Pick<BrowserState, 'phase' | 'waitingReason'>): string =>
  phase === 'waiting' && waitingReason === 'busy' ? 'Браузер занят другим окном' : texts[phase];
