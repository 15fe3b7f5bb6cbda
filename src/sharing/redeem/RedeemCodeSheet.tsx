import { useEffect, useRef } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { useBack } from '../../shell/kit/useBack';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { ProgressSteps } from '../ProgressSteps';
import { ConnectedInviteCard } from './ConnectedInviteCard';
import { EnterCode } from './EnterCode';
import { waitForRedeemedBotId } from './findRedeemedBot';
import { InvitePreview } from './InvitePreview';
import { TelegramConfirmWait } from './TelegramConfirmWait';
import { useRedeem } from './useRedeem';
import './RedeemCodeSheet.css';

interface RedeemCodeSheetProps {
  /** A code, token or link to look at at once. */
  initialCode?: string;
  onClose: () => void;
  /** Resolves when the bot is there. */
  onOpenBot: (botId: string | null) => Promise<void>;
  onRedeemed: (botId: string | null) => void;
}

const titles = {
  enter: 'r20c.have_code',
  preview: 'iux.invitation',
  wait: 'Подтверждение',
  done: 'iux.invitation',
};
const numbers = { enter: 1, preview: 2, wait: 2, done: 3 } as const;
const steps = ['r20e.progress_check', 'r20e.progress_confirm', 'r20e.progress_open'];

/** Each step takes over the keyboard from the one that it follows. */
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

/** Takes a guest from a code or a link to the bot that it lends. */
export function RedeemCodeSheet({
  initialCode = '',
  onClose,
  onOpenBot,
  onRedeemed,
}: RedeemCodeSheetProps) {
  const { t } = useI18n();
  const redeem = useRedeem(initialCode, onRedeemed);
  const { step, chosen, redemption } = redeem;
  const body = useStepFocus(step);
  // An invitation opens by itself after the sign-in, and each step once the engine has answered.
  const isNew = useJustChanged(step, initialCode ? null : step);
  const look = useRef(redeem.look);
  useEffect(() => {
    if (initialCode) void look.current(initialCode);
  }, [initialCode]);

  // The chat behind the sheet is still another bot's, and whatever is typed would land there.
  const open = async () => {
    await onOpenBot(await waitForRedeemedBotId(redemption, chosen));
    onClose();
  };
  const canGoBack = step === 'preview' && !initialCode;
  useBack(canGoBack ? redeem.startAnew : null);
  const number = numbers[step];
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
        {...(canGoBack ? { onBack: redeem.startAnew } : { onClose })}
      />
      <div ref={body} className="redeem" tabIndex={-1} data-r19-code-step={step}>
        {initialCode && (
          <ProgressSteps
            steps={steps}
            current={number}
            marks={{ 'data-r20e-sheet-steps': '', 'data-r20e-step': number }}
          />
        )}
        {step === 'enter' && <EnterCode redeem={redeem} onClose={onClose} />}
        {step === 'preview' && <InvitePreview redeem={redeem} onClose={onClose} />}
        {step === 'wait' && (
          <TelegramConfirmWait redemption={redemption} onActive={redeem.confirm} />
        )}
        {step === 'done' && (
          <ConnectedInviteCard redemption={redemption} invitation={chosen} onOpen={open} />
        )}
      </div>
    </SheetLayer>
  );
}
