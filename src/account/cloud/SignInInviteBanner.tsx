/*
 * Shows a short status above the sign-in form about the saved invite. It reads the invite itself,
 * while the result of the check comes from the page. A refusal replaces everything else, and
 * without a saved invite nothing is shown.
 */
import type { InviteTarget } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { describeInviteTarget, pendingInviteLabel } from '../../shell/device/inviteLabels';
import { usePendingInvite } from '../../shell/device/pendingInvites';

interface SignInInviteBannerProps {
  /**
   * Text that is ready to show, not an error code.
   */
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
  // Any kind other than a room gets the words for a bot.
  const isRoom = invite.kind === 'room';
  // `target` is null while the check runs or if it could not be completed. The banner then still
  // gives the title, the saved code and the next step, and adds the details once they are known.
  return (
    <div className="landing574__invite" role="status">
      <strong>{t(isRoom ? 'r20e.ctx_room_title' : 'r20e.ctx_bot_title')}</strong>
      {target && <p>{describeInviteTarget(invite.kind, target)}</p>}
      {target?.address && (
        <p>{t('Ссылка работает только для адреса {value0}.', { value0: target.address })}</p>
      )}
      <p>{t('r20e.ctx_saved', { value0: pendingInviteLabel(invite) })}</p>
      <p>{t(isRoom ? 'r20e.ctx_next_room' : 'Войдите по почте — бот откроется сразу.')}</p>
    </div>
  );
}
