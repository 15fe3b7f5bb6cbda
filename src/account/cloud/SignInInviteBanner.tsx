import type { InviteTarget } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { pendingInviteLabel } from '../../shell/device/inviteLabels';
import { usePendingInvite } from '../../shell/device/pendingInvites';

interface SignInInviteBannerProps {
  refusal: string | null;
  goal: InviteTarget | null;
}

/** Says by whom and to what somebody was invited who still has to sign in, or why they no longer are. */
export function SignInInviteBanner({ refusal, goal }: SignInInviteBannerProps) {
  const { t } = useI18n();
  const invite = usePendingInvite();
  if (!invite) return null;
  if (refusal) {
    return (
      <div className="landing574__invite" role="status">
        <strong>{refusal}</strong>
      </div>
    );
  }
  const isRoom = invite.kind === 'room';
  const describe = ({ host, title }: InviteTarget) => {
    if (!host) return t(isRoom ? 'Комната: «{value0}».' : 'Бот: {value0}.', { value0: title });
    const words = isRoom
      ? '{value0} приглашает вас в комнату «{value1}».'
      : '{value0} даёт вам бота {value1}.';
    return t(words, { value0: host, value1: title });
  };
  return (
    <div className="landing574__invite" role="status">
      <strong>{t(isRoom ? 'r20e.ctx_room_title' : 'r20e.ctx_bot_title')}</strong>
      {goal && <p>{describe(goal)}</p>}
      <p>{t('r20e.ctx_saved', { value0: pendingInviteLabel(invite) })}</p>
      <p>{t(isRoom ? 'r20e.ctx_next_room' : 'Войдите по почте — бот откроется сразу.')}</p>
    </div>
  );
}
