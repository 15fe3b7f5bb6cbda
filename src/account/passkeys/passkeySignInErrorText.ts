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

/** Whether nobody has a passkey here yet; any other failure may end with the next try. */
export const isPasskeyNotRegistered = (code: string): boolean =>
  notRegistered.includes(code.toLowerCase());

/** What became of a sign-in with a passkey, by the code of its failure. */
const rows: [codes: string[], text: string][] = [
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

const otherwise =
  'Вход с Passkey не завершён. Войдите по почте выше; добавить Passkey можно в Настройках → Passkey и 2FA.';

export const passkeySignInErrorText = (code: string): string =>
  rows.find(([codes]) => codes.includes(code.toLowerCase()))?.[1] ?? otherwise;
