/*
 * Turns the state of the live screen into the status line for the user, and the remaining lease
 * time into minutes and seconds. The phase decides the text, and for a stopped screen the stop
 * reason does.
 */
import { formatMinutesSeconds } from '../../i18n/formatMinutesSeconds';
import { translate } from '../../i18n/translate';
import type { LiveScreenState, StopReason } from './liveScreenController';

/**
 * A function, so the texts are translated at each use and not once when the module loads. The
 * record type requires a text for each stop reason.
 */
const stopTexts = (): Record<StopReason, string> => ({
  local: translate('Экран этого компьютера'),
  hidden: translate('Экран остановлен · Приложение свёрнуто'),
  pagehide: translate('Экран остановлен · Страница закрыта'),
  offline: translate('Экран остановлен · Нет сети'),
  revoked: translate('Управление отозвано · Агент остаётся на паузе'),
  expired: translate('Аренда истекла · Агент остаётся на паузе'),
  disconnect: translate('Соединение закрыто · Автоматического переподключения нет'),
  closed: translate('Экран остановлен'),
  error: translate('Защищённый экран недоступен'),
});

export function liveScreenStatusText(state: LiveScreenState): string {
  switch (state.phase) {
    case 'connecting':
      return translate('Подключаем защищённый экран…');
    case 'acquiring':
      return translate('Запрашиваем управление…');
    case 'handing-back':
      return translate('Возвращаем управление агенту…');
    case 'controlled':
      return translate('Вы управляете · Агент на паузе');
    case 'watching':
      // The bots can be paused while this user just watches, for example when another user has the
      // lease.
      return state.lease.agentState === 'paused'
        ? translate('Просмотр · Агент на паузе')
        : translate('Просмотр · Агент работает');
    // Covers `blocked` and `idle`. Without a stop reason the text for `error` is used.
    default:
      return stopTexts()[state.stopReason ?? 'error'];
  }
}

export const formatLeaseTtl = (expiresAt: number, now: number): string =>
  formatMinutesSeconds(expiresAt - now);
