/*
 * Shows a stored invite with buttons to continue, forget it or hide it for now. Continuing is left
 * to the parent through onContinue, forgetting clears the stored invite of this kind, and hiding
 * touches only local state.
 */
import { Bot, Users, X } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { pendingInviteLabel } from '../shell/device/inviteLabels';
import { clearPendingInvite, type PendingInvite } from '../shell/device/pendingInvites';
import { Button } from '../shell/kit/Button';
import { IconButton } from '../shell/kit/IconButton';
import './PendingInviteBanner.css';

interface PendingInviteBannerProps {
  invite: PendingInvite;
  onContinue: () => void;
  /**
   * A non-empty error replaces the hint and changes the label of the continue button to a retry.
   * Both cases call onContinue.
   */
  error?: string | null;
  /**
   * Disables only the continue button; the invite can still be removed or hidden meanwhile.
   */
  busy?: boolean;
}

/** Reminds the user of an invite that was opened before the sign-in. */
export function PendingInviteBanner({
  invite,
  onContinue,
  error,
  busy = false,
}: PendingInviteBannerProps) {
  const { t } = useI18n();
  // Lives in this component instance and is never written to storage, so the banner returns after
  // a remount if the invite is still pending.
  const [isDismissed, setIsDismissed] = useState(false);
  if (isDismissed) return null;
  const isRoom = invite.kind === 'room';
  const Icon = isRoom ? Users : Bot;
  return (
    <section
      className="invite-banner"
      aria-label={t('r20e.banner_aria')}
      data-r20e-banner={invite.kind}
    >
      <Icon aria-hidden="true" />
      <div>
        <strong>{t(isRoom ? 'r20e.banner_room' : 'r20e.banner_bot')}</strong>
        {` · ${pendingInviteLabel(invite)}`}
        {error ? <p role="alert">{error}</p> : <p>{t('r20e.banner_hint')}</p>}
        <Button size="sm" disabled={busy} onClick={onContinue}>
          {t(error ? 'r20e.retry' : 'r20e.banner_continue')}
        </Button>
        <Button size="sm" variant="ghost" onClick={() => clearPendingInvite(invite.kind)}>
          {t('r20e.banner_forget')}
        </Button>
      </div>
      <IconButton label={t('r20e.banner_later')} onClick={() => setIsDismissed(true)}>
        <X />
      </IconButton>
    </section>
  );
}
