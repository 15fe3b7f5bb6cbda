import { useI18n } from '../../i18n/I18nProvider';
import { pendingInviteLabel, usePendingInvite } from '../../shell/device/pendingInvites';

/** Says to what somebody was invited who still has to sign in, or why they no longer are. */
export function SignInInviteBanner({ refusal }: { refusal: string | null }) {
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
  return (
    <div className="landing574__invite" role="status">
      <strong>{t(isRoom ? 'r20e.ctx_room_title' : 'r20e.ctx_bot_title')}</strong>
      <p>{t('r20e.ctx_saved', { value0: pendingInviteLabel(invite) })}</p>
      <p>{t(isRoom ? 'r20e.ctx_next_room' : 'Войдите по почте — бот откроется сразу.')}</p>
    </div>
  );
}
