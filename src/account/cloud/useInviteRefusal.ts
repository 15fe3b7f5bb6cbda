import { checkInvite } from '../../engine/endpoints/sharing';
import { sharingErrorInfo } from '../../sharing/sharingErrors';
import {
  INVITE_CODE_RE,
  type PendingInvite,
  pendingInviteCode,
} from '../../shell/device/pendingInvites';
import { useAnswer } from '../../shell/kit/useAnswer';

const ended = /^ERR_INVITE_(EXHAUSTED|EXPIRED|REVOKED|PAUSED)$/;

async function findRefusal(code: string): Promise<string | null> {
  try {
    if (code) await checkInvite(code);
    return null;
  } catch (failure) {
    const refusal = sharingErrorInfo(failure).code;
    // Whoever types a code may have mistaken a letter.
    const isMistyped = refusal === 'ERR_INVITE_NOT_FOUND' && INVITE_CODE_RE.test(code);
    return ended.test(refusal) || isMistyped ? refusal : null;
  }
}

/** Why the invitation that waits here lets nobody in any more. */
export function useInviteRefusal(invite: PendingInvite | null): string | null {
  const code = invite ? pendingInviteCode(invite) : '';
  const { answer } = useAnswer(code, () => findRefusal(code));
  return answer && sharingErrorInfo(answer).text;
}
