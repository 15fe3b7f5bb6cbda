/*
 * Turns a failed sign-in into a text for the user. A code listed in the table gets its own
 * translated wording, and every other failure is passed to `engineErrorText`.
 */
import { EngineError } from '../../engine/errors';
import { engineErrorText } from '../../engine/errorTexts';
import { translate } from '../../i18n/translate';

const texts: Record<string, string> = {
  bad_email: 'Проверьте адрес почты.',
  email_code_wrong: 'Код не подошёл. Проверьте последнее письмо и введите код ещё раз.',
  email_code_expired: 'Код больше не действует. Запросите новый.',
  invalid_totp_code: 'Код не совпал. Проверьте время на устройстве и введите новый 6-значный код.',
  second_factor_expired: 'Вход занял слишком много времени. Запросите новый код.',
  too_many_tries: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
  too_many_this_hour: 'Слишком много неверных кодов. Повторите через час.',
  too_many_letters: 'Писем с кодом уже много. Введите код из последнего или повторите через час.',
};

/** `engineErrorText` alone would report an expired session for a rejected code. */
export function signInErrorText(failure: unknown): string {
  const code = failure instanceof EngineError ? failure.code : undefined;
  // Only the table's own keys count, so a code named like an inherited property, such as
  // "toString", is not mistaken for an entry. "too_many_tries" gives its text; a missing or
  // unlisted code gives a falsy value and the general wording.
  const text = code && Object.hasOwn(texts, code) && texts[code];
  return text ? translate(text) : engineErrorText(failure);
}
