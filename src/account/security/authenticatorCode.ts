import { translate } from '../../i18n/translate';
import type { PasskeyStatus } from '../passkeys/listPasskeys';

type SecondFactors = Pick<PasskeyStatus['recovery2fa'], 'passkeyEnabled' | 'totpEnabled'>;

/**
 * Whether a change has to wait for the authenticator code: no passkey can confirm it, and the
 * field is empty.
 */
export const needsAuthenticatorCode = (
  { passkeyEnabled, totpEnabled }: SecondFactors,
  code: string,
): boolean => totpEnabled && !passkeyEnabled && code.trim() === '';

/**
 * Explains what to do without the authenticator app: use a backup code, or ask the owner of this
 * Tolva for a new invite.
 */
export const lostAuthenticatorHint = (): string =>
  [
    translate('Приложение потерялось? Введите один из резервных кодов.'),
    translate('Нет и их? Попросите владельца этого Tolva впустить вас заново.'),
  ].join(' ');
