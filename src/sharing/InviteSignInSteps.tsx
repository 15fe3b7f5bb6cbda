import type { PendingInvite } from '../shell/device/pendingInvites';
import { ProgressSteps } from './ProgressSteps';

interface InviteSignInStepsProps {
  current: 1 | 2 | 3;
  kind: PendingInvite['kind'];
}

/** The progress of a sign-in that an invite has started. */
export function InviteSignInSteps({ current, kind }: InviteSignInStepsProps) {
  const last = kind === 'room' ? 'r20e.step_room' : 'r20e.step_bot';
  return <ProgressSteps steps={['r20e.step_email', 'r20e.step_code', last]} current={current} />;
}
