import { INVITE_CODE_RE, type PendingInvite } from './pendingInvites';

/** Returns the code of an invite in the form that the invite dialog expects. */
export const pendingInviteCode = ({ kind, token }: PendingInvite) =>
  kind === 'room' ? `/g/${token}` : token;

/** The displayed form of an invite: a short code in full, a long token abbreviated. */
export const pendingInviteLabel = ({ token }: PendingInvite) =>
  INVITE_CODE_RE.test(token) ? token.toUpperCase() : `${token.slice(0, 4)}…`;

/** The step that the sign-in banner of an invite shows. */
export function inviteSignInStep(state: string): 1 | 2 | 3 {
  if (state === 'otp') return 2;
  return state === 'verified' ? 3 : 1;
}
