import { useEffect, useRef } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import type { Redemption } from '../../engine/records/redemption';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { Spinner } from '../../shell/kit/Spinner';
import { useBack } from '../../shell/kit/useBack';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { ProgressSteps } from '../ProgressSteps';
import { useConfirmation } from '../useConfirmation';
import { ConnectedInviteCard } from './ConnectedInviteCard';
import { EnterCode } from './EnterCode';
import { InvitePreview } from './InvitePreview';
import { useRedeem } from './useRedeem';
import { waitForRedeemedBotId } from './waitForRedeemedBotId';
import './RedeemCodeSheet.css';

interface RedeemCodeSheetProps {
  /** A code, token or link that is checked immediately. */
  initialCode?: string;
  onClose: () => void;
  /** Resolves when the bot has been opened. */
  onOpenBot: (botId: string | null) => Promise<void>;
  onRedeemed: (botId: string | null) => void;
}

const titles = {
  enter: 'r20c.have_code',
  preview: 'iux.invitation',
  wait: 'Подтверждение',
  done: 'iux.invitation',
};
const stepNumbers = { enter: 1, preview: 2, wait: 2, done: 3 } as const;
const steps = ['r20e.progress_check', 'r20e.progress_confirm', 'r20e.progress_open'];

/** Moves the focus to the new step if the focused control was removed with the previous one. */
function useStepFocus(step: string) {
  const body = useRef<HTMLDivElement>(null);
  const last = useRef(step);
  useEffect(() => {
    if (last.current === step) return;
    last.current = step;
    if (document.activeElement !== document.body) return;
    (body.current?.querySelector('input') ?? body.current)?.focus({ preventScroll: true });
  }, [step]);
  return body;
}

/** Checks an invite code or link, shows the invitation, and adds the shared bot. */
export function RedeemCodeSheet({
  initialCode = '',
  onClose,
  onOpenBot,
  onRedeemed,
}: RedeemCodeSheetProps) {
  const { t } = useI18n();
  const redeem = useRedeem(initialCode, onRedeemed);
  const { step, chosenInvitation, redemption } = redeem;
  const body = useStepFocus(step);
  // Ignores clicks for a moment after a step has appeared. Steps appear by themselves when the
  // engine has responded, so a click may have been meant for the previous content.
  const isNew = useJustChanged(step, initialCode ? null : step);
  const loadInvitation = useRef(redeem.loadInvitation);
  useEffect(() => {
    if (initialCode) void loadInvitation.current(initialCode);
  }, [initialCode]);

  // Keeps the sheet open until the bot is shown. Otherwise the user could type into the chat of
  // the previous bot.
  const open = async () => {
    await onOpenBot(await waitForRedeemedBotId(redemption, chosenInvitation));
    onClose();
  };
  const canGoBack = step === 'preview' && !initialCode;
  useBack(canGoBack ? redeem.reset : null);
  const number = stepNumbers[step];
  return (
    <SheetLayer
      label={t(titles[step])}
      className="r18-layer--filled"
      testId="r19-code"
      isNew={isNew}
      onClose={onClose}
    >
      <SheetTopBar
        title={t(titles[step])}
        {...(canGoBack ? { onBack: redeem.reset } : { onClose })}
      />
      <div ref={body} className="redeem" tabIndex={-1} data-r19-code-step={step}>
        {initialCode && (
          <ProgressSteps
            steps={steps}
            current={number}
            dataAttributes={{ 'data-r20e-sheet-steps': '', 'data-r20e-step': number }}
          />
        )}
        {step === 'enter' && <EnterCode redeem={redeem} onClose={onClose} />}
        {step === 'preview' && <InvitePreview redeem={redeem} onClose={onClose} />}
        {step === 'wait' && (
          <TelegramConfirmWait redemption={redemption} onActive={redeem.confirm} />
        )}
        {step === 'done' && (
          <ConnectedInviteCard
            redemption={redemption}
            invitation={chosenInvitation}
            onOpen={open}
          />
        )}
      </div>
    </SheetLayer>
  );
}

interface TelegramConfirmWaitProps {
  redemption: Redemption;
  onActive: (botId: string | null) => void;
}

/** Waits until the user has confirmed the invitation in Telegram. The lease becomes active then. */
function TelegramConfirmWait({ redemption, onActive }: TelegramConfirmWaitProps) {
  const { t } = useI18n();
  const { grantId } = redemption;
  const { isSlow, isChecking, checkNow } = useConfirmation(async () => {
    const lease = (await SharingApi.leases()).find(
      (one) => one.grantId === grantId && one.status === 'active',
    );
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
