/*
 * Turns the status and message of a failed memory request into a text for the user.
 */
import { translate } from '../../i18n/translate';

const MAX_REASON_LENGTH = 160;

/** Shortens the engine's error message to one line. */
export const shortenReason = (error: string): string => error.slice(0, MAX_REASON_LENGTH);

export function memorySaveErrorText(status: number, error: string): string {
  // Only status 400 and the default case show the engine's reason; the other texts explain the
  // error themselves.
  const value0 = shortenReason(error);
  switch (status) {
    case 409:
      return translate(
        'Файл изменился, пока вы его правили. Ниже версия с сервера, ваша правка сохранена.',
      );
    case 413:
      return translate('Текст слишком большой: память не может превышать предел.');
    case 400:
      return translate('Сервер не принял путь или текст: {value0}', { value0 });
    // Status 0 stands for a request that got no answer.
    case 0:
      return translate('Нет связи с Tolva. Ничего не сохранено.');
    default:
      return translate('Не удалось сохранить: {value0}', { value0 });
  }
}
