import { checkInvite, type InviteTarget } from '../../engine/endpoints/sharing';
import { sharingErrorInfo } from '../../sharing/sharingErrors';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import { INVITE_CODE_RE, type PendingInvite } from '../../shell/device/pendingInvites';
import { useQuery } from '../../shell/kit/useQuery';

const endedErrors = /^ERR_INVITE_(EXHAUSTED|EXPIRED|REVOKED|PAUSED)$/;

interface InviteCheck {
  refusal: string | null;
  target: InviteTarget | null;
}

async function loadInvite(code: string): Promise<InviteCheck> {
  try {
    return { refusal: null, target: code ? await checkInvite(code) : null };
  } catch (failure) {
    const refusal = sharingErrorInfo(failure).code;
    // A short code may be mistyped, so an unknown one is an error as well.
    const isMistyped = refusal === 'ERR_INVITE_NOT_FOUND' && INVITE_CODE_RE.test(code);
    return { refusal: endedErrors.test(refusal) || isMistyped ? refusal : null, target: null };
  }
}

/** Checks the saved invite. Returns why it is no longer valid, or what it opens. */
export function useInviteCheck(invite: PendingInvite | null): InviteCheck {
  const code = invite ? pendingInviteCode(invite) : '';
  const { answer } = useQuery(code, () => loadInvite(code));
  const refusal = answer?.refusal ?? null;
  return { refusal: refusal && sharingErrorInfo(refusal).text, target: answer?.target ?? null };
}
