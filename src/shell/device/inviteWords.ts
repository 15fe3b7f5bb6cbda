import { INVITE_CODE_RE, type PendingInvite } from './pendingInvites';

/** What the screen for codes is given. */
export const pendingInviteCode = ({ kind, token }: PendingInvite) =>
  kind === 'room' ? `/g/${token}` : token;

/** What may be shown of an invite: a short code whole, a long token only by its beginning. */
export const pendingInviteLabel = ({ token }: PendingInvite) =>
  INVITE_CODE_RE.test(token) ? token.toUpperCase() : `${token.slice(0, 4)}…`;

/** The step of the sign-in that the invite's banner shows. */
export function inviteSignInStep(state: string): 1 | 2 | 3 {
  if (state === 'otp') return 2;
  return state === 'verified' ? 3 : 1;
}
