import { translate } from '../../i18n/translate';
import type { PasskeyStatus } from '../passkeys/listPasskeys';

type Proofs = Pick<PasskeyStatus['recovery2fa'], 'passkeyEnabled' | 'totpEnabled'>;

/** Whether a change of the proofs cannot even be tried: only the authenticator app can confirm it, and
 * nobody has typed its code. */
export const lacksAppCode = ({ passkeyEnabled, totpEnabled }: Proofs, code: string): boolean =>
  totpEnabled && !passkeyEnabled && code.trim() === '';

/** Two ways for whoever has lost the app: a code kept for that day, or the person who invites people here. */
export const lostAppHint = (): string =>
  [
    translate('Приложение потерялось? Введите один из резервных кодов.'),
    translate('Нет и их? Попросите владельца этого Tolva впустить вас заново.'),
  ].join(' ');
