/*
 * Shows the waiting step after a claim that needs a confirmation in Telegram. useConfirmation runs
 * the check below, the button starts one by hand, and once isSlow is set a hint to do so replaces
 * the spinner.
 */
import { SharingApi } from '../../engine/endpoints/sharing';
import type { Redemption } from '../../engine/records/redemption';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useConfirmation } from '../useConfirmation';

interface TelegramConfirmWaitProps {
  redemption: Redemption;
  onActive: (botId: string | null) => void;
}

/** Waits until the user has confirmed the invitation in Telegram. The lease becomes active then. */
export function TelegramConfirmWait({ redemption, onActive }: TelegramConfirmWaitProps) {
  const { t } = useI18n();
  const { grantId } = redemption;
  const { isSlow, isChecking, checkNow } = useConfirmation(async () => {
    // Both conditions matter: the user may have other active leases, and the lease of this grant
    // does not count until it is active.
    const lease = (await SharingApi.leases()).find(
      (one) => one.grantId === grantId && one.status === 'active',
    );
    // Reports the bot before the check returns true. The id may be null.
    if (lease) onActive(lease.botId);
    return lease !== undefined;
  });
  return (
    <div className="redeem__wait" data-r19-pending-confirm="">
      {!isSlow && <Spinner />}
      <p>{t('Подтвердите подключение в Telegram (@tolvaagent) — нажмите «Да» в сообщении бота')}</p>
      <p role="status">
        {isSlow
          ? t('Пока нет ответа. Нажмите «Проверить сейчас», когда подтвердите.')
          : t('r20c.pending_wait')}
      </p>
      <Button data-r19-check-now="" disabled={isChecking} onClick={checkNow}>
        {t('Проверить сейчас')}
      </Button>
    </div>
  );
}
