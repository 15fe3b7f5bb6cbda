import { checkInvite, type InviteTarget } from '../../engine/endpoints/sharing';
import { sharingErrorInfo } from '../../sharing/sharingErrors';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { INVITE_CODE_RE, type PendingInvite } from '../../shell/device/pendingInvites';
import { useQuery } from '../../shell/kit/useQuery';

const ended = /^ERR_INVITE_(EXHAUSTED|EXPIRED|REVOKED|PAUSED)$/;

interface Known {
  refusal: string | null;
  goal: InviteTarget | null;
}

async function look(code: string): Promise<Known> {
  try {
    return { refusal: null, goal: code ? await checkInvite(code) : null };
  } catch (failure) {
    const refusal = sharingErrorInfo(failure).code;
    // Whoever types a code may have mistaken a letter.
    const isMistyped = refusal === 'ERR_INVITE_NOT_FOUND' && INVITE_CODE_RE.test(code);
    return { refusal: ended.test(refusal) || isMistyped ? refusal : null, goal: null };
  }
}

/** Why the invitation that waits here lets nobody in any more, or else where it leads. */
export function useInvitation(invite: PendingInvite | null): Known {
  const code = invite ? pendingInviteCode(invite) : '';
  const { answer } = useQuery(code, () => look(code));
  const refusal = answer?.refusal ?? null;
  return { refusal: refusal && sharingErrorInfo(refusal).text, goal: answer?.goal ?? null };
}
