/*
 * Turns a failed sign-in into the text that the user sees. The code on the error selects one of
 * the fixed texts, an error without a known code gets a general one, and either result passes
 * through `translate`.
 */
import { EngineError } from '../../engine/errors';
import { translate } from '../../i18n/translate';

const unavailableText =
  'Сервис входа Tolva сейчас недоступен. Ваши модели (BYO) продолжают работать — повторите вход позже.';

const texts: Record<string, string> = {
  invalid_email: 'Проверьте адрес почты.',
  invalid_code: 'Введите код из письма — от 4 до 8 цифр.',
  starter_accounting_unavailable: unavailableText,
  starter_unreachable: unavailableText,
  disposable_email: 'Одноразовые адреса не подходят для бесплатного Starter.',
  email_not_set_up:
    'Вход по почте для этого адреса не настроен. Войдите через Passkey или код подключения.',
  cloud_personal:
    'Этот кабинет не принимает вход по почте. Войдите через Passkey или код подключения.',
  email_code_wrong: 'Код не подошёл. Проверьте последнее письмо и введите код ещё раз.',
  second_factor:
    'Этот аккаунт защищён приложением-аутентификатором. Войдите через «Профиль» → «Выйти или сменить аккаунт».',
  sign_in_too_many: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
};

const defaultText = 'Не удалось войти с этим кодом. Проверьте почту и попробуйте ещё раз.';

export function signInErrorText(error: unknown): string {
  const code = (error instanceof EngineError && error.code) || '';
  // `Object.hasOwn` keeps a code such as `toString` from finding an inherited function instead of
  // a text. Such a code, like an error that is not an `EngineError`, ends at `defaultText`.
  return translate((Object.hasOwn(texts, code) && texts[code]) || defaultText);
}
