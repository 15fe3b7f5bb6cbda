/**
 * Turns the error codes of the sign-in into Russian messages and marks those that a retry with the
 * same invite cannot solve. The keys are the codes left after cloudAuthErrorFrom has applied its
 * aliases, so an expired invite arrives here as invite_code_invalid. A new code needs an entry
 * here, or the user sees the general message.
 */
const texts: Record<string, string> = {
  invite_code_required: 'Облачный Tolva сейчас по приглашению — введите инвайт-код',
  invite_format: 'Инвайт-код выглядит так: TOLVA-XXXX-XXXX.',
  invalid_email: 'Проверьте адрес почты.',
  invalid_code: 'Код из письма не подошёл. Проверьте 6 цифр.',
  code_wrong: 'Код из письма не подошёл. Проверьте 6 цифр.',
  too_many: 'Слишком много попыток. Подождите минуту.',
  too_many_tries: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
  too_many_this_hour: 'Слишком много неверных кодов. Повторите через час.',
  too_many_letters: 'Писем с кодом уже много. Введите код из последнего или повторите через час.',
  invite_already_redeemed:
    'Этот инвайт-код уже использован. Попросите новый или бесплатно подключите свой компьютер.',
  invite_revoked: 'Доступ по этому инвайту отозван. Можно бесплатно подключить свой компьютер.',
  invite_code_invalid: 'Инвайт-код не подошёл: он неверный, отозван или истёк.',
  invalid_totp_code: 'Код не совпал. Проверьте время на устройстве и введите новый 6-значный код.',
  second_factor_expired: 'Вход занял слишком много времени. Запросите новый код.',
  second_factor_pending:
    'Почта подтверждена. Завершите второй шаг входа (Telegram или приложение-аутентификатор).',
  challenge_missing: 'Запросите код из письма ещё раз.',
};

/** After these errors the user needs another invite or a computer of their own. */
const deadEnds = ['invite_already_redeemed', 'invite_revoked', 'invite_code_invalid'];

/**
 * Codes without an entry, such as 'network' or 'start_failed', get the connection message.
 */
export const signInErrorText = (code: string): string =>
  texts[code] ?? 'Не удалось связаться с Tolva. Попробуйте ещё раз.';

/**
 * A missing or badly formatted invite is not a dead end, because the user can still type one.
 */
export const isInviteDeadEnd = (code: string): boolean => deadEnds.includes(code);
