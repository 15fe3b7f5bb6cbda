/*
 * Turns a failed passkey or authenticator action into a text for the user. The failure is first
 * reduced to a code, then the code is looked up in a table, and the text found there goes through
 * `translate`. Codes without an entry get a general text. One code bypasses the table because its
 * text depends on the configured cloud address.
 */
import { cloudOrigins } from '../../engine/client/addresses';
import { translate } from '../../i18n/translate';
import { getPasskeyErrorCode } from '../passkeys/callPasskeyApi';

const wrongCode = 'Код не совпал. Проверьте время на устройстве и введите новый 6-значный код.';

/**
 * The values stay untranslated here and reach `translate` only when an error is shown, so loading
 * this module fixes no language.
 */
const texts: Record<string, string> = {
  passkey_timeout: 'Окно Touch ID не открылось — откройте в браузере или используйте 2FA',
  passkey_cancelled: 'Отменено или биометрия недоступна. Попробуйте ещё раз или используйте 2FA.',
  passkey_already_registered:
    'Этот Passkey уже добавлен. Выберите другое устройство или способ подтверждения.',
  passkey_unsupported:
    'Этот браузер не поддерживает Passkey. Откройте Tolva в свежей версии Safari, Chrome или Edge.',
  not_allowed:
    'С этого устройства можно писать и одобрять. Остальное меняют на устройстве с полными правами.',
  device_not_confirmed:
    'Это устройство новое. Подтвердите его на том, которым вы уже пользовались, или войдите здесь с Passkey.',
  no_passkeys: 'По этому адресу ваш Passkey не действует. Откройте Tolva там, где добавили его.',
  too_many_tries: 'Слишком много попыток входа. Подождите несколько минут и повторите.',
  too_many_this_hour: 'Слишком много неверных кодов. Повторите через час.',
  app_code_needed:
    'Введите код из приложения-аутентификатора. Если поля для него нет, обновите страницу.',
  invalid_totp_code: wrongCode,
  totp_code_mismatch: wrongCode,
  totp_invalid: wrongCode,
  invalid_code: wrongCode,
};

const defaultText =
  'Действие не завершено. Попробуйте ещё раз: добавленные Passkey и данные сохранились.';

/**
 * Names the addresses where browsers can create passkeys, including the cloud if this build has
 * one.
 */
function getWrongAddressText(): string {
  // Only the first origin is named. With an empty list `cloud` is undefined, and the text mentions
  // localhost alone. `host` drops the scheme but keeps a port.
  const [cloud] = cloudOrigins();
  return cloud
    ? translate(
        'По этому адресу Passkey не создать: браузеры разрешают это только на {value0} или http://localhost:…, но не на IP-адресе в окне приложения. Откройте Tolva в Safari/Chrome или подключите Authenticator App (2FA).',
        { value0: new URL(cloud).host },
      )
    : translate(
        'По этому адресу Passkey не создать: браузеры разрешают это только на http://localhost:…, но не на IP-адресе в окне приложения. Откройте Tolva в Safari/Chrome или подключите Authenticator App (2FA).',
      );
}

/**
 * `Object.hasOwn` matters because codes are arbitrary strings: a plain lookup of `constructor`
 * would find an inherited function instead of a text.
 */
export const securityCodeText = (code: string): string =>
  code === 'passkey_origin_unsupported'
    ? getWrongAddressText()
    : translate((Object.hasOwn(texts, code) && texts[code]) || defaultText);

/**
 * Takes any thrown value, so it can be handed to `useAction` directly as the function that words
 * errors.
 */
export const securityErrorText = (failure: unknown): string =>
  securityCodeText(getPasskeyErrorCode(failure));
