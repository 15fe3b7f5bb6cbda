import type { InviteTarget } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { pendingInviteLabel } from '../../shell/device/inviteLabels';
import { usePendingInvite } from '../../shell/device/pendingInvites';

interface SignInInviteBannerProps {
  refusal: string | null;
  target: InviteTarget | null;
}

/**
 * Tells signed-out users who has invited them and to what, or why the invite is no longer valid.
 */
export function SignInInviteBanner({ refusal, target }: SignInInviteBannerProps) {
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
    const text = isRoom
      ? '{value0} приглашает вас в комнату «{value1}».'
      : '{value0} даёт вам бота {value1}.';
    return t(text, { value0: host, value1: title });
  };
  return (
    <div className="landing574__invite" role="status">
      <strong>{t(isRoom ? 'r20e.ctx_room_title' : 'r20e.ctx_bot_title')}</strong>
      {target && <p>{describe(target)}</p>}
      {target?.address && (
        <p>{t('Ссылка работает только для адреса {value0}.', { value0: target.address })}</p>
      )}
      <p>{t('r20e.ctx_saved', { value0: pendingInviteLabel(invite) })}</p>
      <p>{t(isRoom ? 'r20e.ctx_next_room' : 'Войдите по почте — бот откроется сразу.')}</p>
    </div>
  );
}
