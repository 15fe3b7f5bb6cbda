import type { PasskeyStatus } from '../passkeys/listPasskeys';

type Proofs = Pick<PasskeyStatus['recovery2fa'], 'passkeyEnabled' | 'totpEnabled'>;

/** Whether a change of the proofs cannot even be tried: only the authenticator app can confirm it, and
 * nobody has typed its code. */
export const lacksAppCode = ({ passkeyEnabled, totpEnabled }: Proofs, code: string): boolean =>
  totpEnabled && !passkeyEnabled && code.trim() === '';
