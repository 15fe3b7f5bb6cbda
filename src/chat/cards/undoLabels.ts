/*
 * Turns the kind of a change and the failure of an undo into translated texts. A status with a
 * fixed sentence wins over the error text that came with it.
 */
import type { ChangeKind } from '../../engine/records/types';
import { translate } from '../../i18n/translate';

/**
 * The Record type makes the compiler demand a label for each kind added to ChangeKind.
 */
const kindLabels: Record<ChangeKind, string> = {
  routineRequest: 'расписание',
  webhookRequest: 'вебхук',
  appTriggerRequest: 'событие приложения',
  waitRequest: 'ожидание',
  profileRequest: 'профиль бота',
  modelRequest: 'модель',
  skillRequest: 'навык',
  teamMemoryRequest: 'общая память',
  teamSetupRequest: 'настройка команды',
  appSettingRequest: 'настройка приложения',
};

/**
 * A missing kind, or one without a label at run time, gets the general word for a change.
 */
export const changeKindLabel = (kind?: ChangeKind): string =>
  translate((kind && kindLabels[kind]) ?? 'изменение');

const errorTextsByStatus = new Map([
  [404, 'Этого изменения уже нет в диалоге — отменять нечего.'],
  [
    409,
    'Отменить можно только изменение, которое применилось само. Это уже отменено или ждёт ответа.',
  ],
  [0, 'Нет связи с Tolva. Ничего не отменено.'],
  [408, 'Сервер не ответил вовремя. Ничего не отменено.'],
]);

export function undoErrorText(status: number, error: string): string {
  const text = errorTextsByStatus.get(status);
  if (text) return translate(text);
  // Limits a long error to its first 200 characters, so that it cannot flood the card.
  const value0 = error.slice(0, 200);
  if (status !== 403) {
    // An empty error is replaced by the status: 500 with '' ends in "HTTP 500".
    return translate('Не удалось отменить: {value0}', { value0: value0 || `HTTP ${status}` });
  }
  if (!value0) return translate('Сервер не разрешил отмену.');
  return translate('Сервер не разрешил отмену: {value0}', { value0 });
}
