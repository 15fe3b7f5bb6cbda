import type { InviteTarget } from '../../engine/endpoints/sharing';
import { translate } from '../../i18n/translate';
import { INVITE_CODE_RE, type PendingInvite } from './pendingInvites';

/** Returns the code of an invite in the form that the invite dialog expects. */
export const pendingInviteCode = ({ kind, token }: PendingInvite) =>
  kind === 'room' ? `/g/${token}` : token;

/** The displayed form of an invite: a short code in full, a long token abbreviated. */
export const pendingInviteLabel = ({ token }: PendingInvite) =>
  INVITE_CODE_RE.test(token) ? token.toUpperCase() : `${token.slice(0, 4)}…`;

/** Says who invites the user, and to what. */
export function describeInviteTarget(
  kind: PendingInvite['kind'],
  { host, title }: InviteTarget,
): string {
  const isRoom = kind === 'room';
  if (!host)
    return translate(isRoom ? 'Комната: «{value0}».' : 'Бот: {value0}.', { value0: title });
  const text = isRoom
    ? '{value0} приглашает вас в комнату «{value1}».'
    : '{value0} даёт вам бота {value1}.';
  return translate(text, { value0: host, value1: title });
}

/** The step that the sign-in banner of an invite shows. */
export function inviteSignInStep(state: string): 1 | 2 | 3 {
  if (state === 'otp') return 2;
  return state === 'verified' ? 3 : 1;
}
