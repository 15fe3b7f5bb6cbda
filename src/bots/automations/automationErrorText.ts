import { translate } from '../../i18n/translate';

/** Describes why a request failed. Status 0 means that there was no response. */
export function automationErrorText(status: number, error: string): string {
  if (status === 0) return translate('Нет связи с Tolva.');
  const value0 = error.slice(0, 160);
  return status === 403
    ? translate('Нет доступа: {value0}', { value0 })
    : translate('Ошибка: {value0}', { value0 });
}
