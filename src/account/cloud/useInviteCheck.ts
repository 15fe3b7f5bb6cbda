import { checkInvite, type InviteTarget } from '../../engine/endpoints/sharing';
import { sharingErrorInfo } from '../../sharing/sharingErrors';
import { pendingInviteCode } from '../../shell/device/inviteLabels';
import type { PendingInvite } from '../../shell/device/pendingInvites';
import { useQuery } from '../../shell/kit/useQuery';

/** Other errors say nothing about the invite, such as a broken connection. */
const refusals = /^ERR_(INVALID_CODE|INVITE_(NOT_FOUND|EXHAUSTED|EXPIRED|REVOKED|PAUSED))$/;

interface InviteCheck {
  refusal: string | null;
  target: InviteTarget | null;
}

async function loadInvite(code: string): Promise<InviteCheck> {
  try {
    return { refusal: null, target: code ? await checkInvite(code) : null };
  } catch (failure) {
    const { code: refusal } = sharingErrorInfo(failure);
    return { refusal: refusals.test(refusal) ? refusal : null, target: null };
  }
}

/** Checks the saved invite. Returns why it is no longer valid, or what it opens. */
export function useInviteCheck(invite: PendingInvite | null): InviteCheck {
  const code = invite ? pendingInviteCode(invite) : '';
  const { answer } = useQuery(code, () => loadInvite(code));
  const refusal = answer?.refusal ?? null;
  return { refusal: refusal && sharingErrorInfo(refusal).text, target: answer?.target ?? null };
}
