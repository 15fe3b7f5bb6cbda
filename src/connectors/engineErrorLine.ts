import { cutText } from '../engine/shortenText';
import { translate } from '../i18n/translate';

/** Formats the error of an engine request. The HTTP status helps with support questions. */
export function engineErrorLine(status: number, message: string): string {
  if (status === 0) return translate('Нет связи с Tolva.');
  if (status === 404) return translate('Недоступно в этой версии движка (404).');
  return `${translate('Ошибка')} ${status}: ${cutText(message, 200)}`;
}
