/**
 * Chooses the text for a failed passkey sign-in by its error code, and tells whether the code
 * means that no passkey is registered. Both functions use this list and lowercase the code before
 * comparing, so entries must be lowercase.
 */
const notRegistered = [
  'not_found',
  'http_404',
  'passkey_not_found',
  'passkeys_not_registered',
  'no_passkeys',
  'passkey_empty',
  'no_credentials',
  'empty_allow_credentials',
  'unknown_credential',
  'credential_not_found',
];

/** Whether there is no passkey yet. All other errors may disappear with the next attempt. */
export const isPasskeyNotRegistered = (code: string): boolean =>
  notRegistered.includes(code.toLowerCase());

/**
 * The first group that contains the code wins. Lowercased browser error names are listed too, so
 * `NotAllowedError` gets the text for a cancelled sign-in.
 */
const errorTexts: [codes: string[], text: string][] = [
  [['passkey_unsupported'], 'Этот браузер не поддерживает Passkey. Войдите по одноразовому коду.'],
  [
    ['passkey_cancelled', 'notallowederror', 'aborterror', 'cancelled', 'user_cancelled'],
    'Вход с Passkey отменён — попробуйте ещё раз или войдите по коду из письма',
  ],
  [
    notRegistered,
    'Для этого браузера ещё не добавлен Passkey. Войдите по почте выше, затем добавьте Passkey в Настройках → Passkey и 2FA.',
  ],
  [
    ['passkey_origin_unsupported'],
    'По этому адресу Passkey не работает. Войдите по почте или откройте Tolva там, где у него есть имя.',
  ],
  [
    ['passkey_timeout', 'passkey_unavailable'],
    'Служба Passkey не ответила. Войдите по почте выше или попробуйте через минуту.',
  ],
];

const defaultText =
  'Вход с Passkey не завершён. Войдите по почте выше; добавить Passkey можно в Настройках → Passkey и 2FA.';

/**
 * A code in no group, such as `http_500`, makes `find` return undefined and gives `defaultText`.
 */
export const passkeySignInErrorText = (code: string): string =>
  errorTexts.find(([codes]) => codes.includes(code.toLowerCase()))?.[1] ?? defaultText;
