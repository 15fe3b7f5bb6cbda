import type { BrowserState } from './browserState';

const phaseTexts: Record<BrowserState['phase'], string> = {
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

/** Returns the state of the browser as a translation key. */
export const browserPhaseText = ({
  phase,
  waitingReason,
}: Pick<BrowserState, 'phase' | 'waitingReason'>): string =>
  phase === 'waiting' && waitingReason === 'busy'
    ? 'Браузер занят другим окном'
    : phaseTexts[phase];
