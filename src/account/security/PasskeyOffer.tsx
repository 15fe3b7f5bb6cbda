/*
 * Renders a non-modal card that offers to enable a passkey and follows the attempt through its
 * phases. `usePasskeyOffer` owns the phase and the operations, and the component turns each phase
 * into a text and a set of buttons. Enabling either calls `accept` at once or, if the account
 * needs an authenticator code, opens a dialog that passes the code to `add`. A second hook can
 * hide the card for lack of space while it stays mounted, which is why being hidden and having the
 * phase `hidden` are different things.
 */
import { Fingerprint } from 'lucide-react';
import { useId, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { needsAuthenticatorCode } from './authenticatorCode';
import { ConfirmDialog } from './ConfirmDialog';
import { securityErrorText } from './securityErrors';
import { type OfferPhase, usePasskeyOffer } from './usePasskeyOffer';
import { usePositionAboveComposer } from './usePositionAboveComposer';
import './PasskeyOffer.css';

/**
 * Ignores case, so a platform such as `MacIntel` matches. An iPhone does not and gets the hint for
 * other systems.
 */
const isMac = () => /mac/i.test(navigator.platform);

/** Suggests once, shortly after the workspace has opened, to add a passkey. */
export function PasskeyOffer({ enabled }: { enabled: boolean }) {
  const { t } = useI18n();
  const { phase, recovery, add, accept, refuse, hide } = usePasskeyOffer(enabled);
  const action = useAction(securityErrorText);
  const [isAskingCode, setIsAskingCode] = useState(false);
  // The positioning hook needs the real element. The ref is empty as long as the phase is
  // `hidden`, because nothing is rendered then.
  const card = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const isHidden = usePositionAboveComposer(card, phase !== 'hidden');
  // Takes both conditions together, so the card also counts as appearing when space for it
  // returns, not only when the phase leaves `hidden`.
  const isNew = useJustChanged(phase !== 'hidden' && !isHidden);
  // Has to stay below the hooks: React needs the same hooks in the same order on each render,
  // including those that show nothing.
  if (phase === 'hidden') return null;

  const isBusy = phase === 'busy';
  // Serves both the first press and the retry after a cancelled or failed attempt, so a retry asks
  // for the code again if one is needed.
  const enable = () => {
    action.clear();
    // The empty string stands for a code not typed yet. With `totpEnabled` true and
    // `passkeyEnabled` false this opens the dialog; with a passkey present, no authenticator or no
    // `recovery` data, the registration starts directly.
    if (recovery && needsAuthenticatorCode(recovery, '')) setIsAskingCode(true);
    else void accept();
  };
  // The phases `offer` and `busy` have no entry. Their lookup gives undefined, and the card then
  // keeps its general description instead of a status line.
  const statuses: Partial<Record<OfferPhase, string>> = {
    done: t('Готово — теперь можно входить через Face ID / Touch ID.'),
    cancelled: t(isMac() ? 'seq73.pk_mac_hint' : 'seq73.pk_other_hint'),
    failed: t('Не удалось включить Passkey. Попробуйте позже в Настройках → Passkey и 2FA.'),
  };
  const status = statuses[phase];
  return (
    <>
      <div
        ref={card}
        role="dialog"
        aria-modal="false"
        aria-labelledby={titleId}
        className="passkey-offer574"
        data-passkey-offer574={phase}
        data-new={isNew}
        data-seq73-pk-squeezed={isHidden ? '' : undefined}
        aria-hidden={isHidden || undefined}
      >
        <Fingerprint aria-hidden="true" />
        <div>
          <strong id={titleId}>
            {phase === 'cancelled'
              ? t('seq73.pk_mac_title')
              : t('Входите в 1 касание через Face ID / Touch ID')}
          </strong>
          {status ? (
            <p
              role={phase === 'failed' ? 'alert' : 'status'}
              data-passkey-offer574-status={phase}
              data-seq73-pk-hint={phase === 'cancelled' ? (isMac() ? 'mac' : 'other') : undefined}
            >
              {status}
            </p>
          ) : (
            <p>{t('Больше никаких кодов из почты. Ключ остаётся на вашем устройстве.')}</p>
          )}
        </div>
        <div className="passkey-offer574__actions">
          {(phase === 'offer' || isBusy) && (
            <>
              <Button
                size="sm"
                variant="ghost"
                disabled={isBusy}
                data-passkey-offer574-later=""
                onClick={refuse}
              >
                {t('Не сейчас')}
              </Button>
              <Button
                size="sm"
                variant="primary"
                disabled={isBusy}
                data-passkey-offer574-enable=""
                onClick={enable}
              >
                {isBusy && <Spinner />}
                {t('Включить')}
              </Button>
            </>
          )}
          {(phase === 'cancelled' || phase === 'failed') && (
            <>
              <Button size="sm" variant="ghost" data-seq73-pk-later="" onClick={hide}>
                {t('seq73.pk_later')}
              </Button>
              <Button size="sm" data-seq73-pk-retry="" onClick={enable}>
                {t('seq73.pk_retry')}
              </Button>
            </>
          )}
          {phase === 'done' && (
            <Button size="sm" data-passkey-offer574-close="" onClick={hide}>
              {t('Закрыть')}
            </Button>
          )}
        </div>
      </div>
      {/* Outside the card, because the card is hidden while the keyboard leaves no space for it. */}
      {isAskingCode && recovery && (
        <ConfirmDialog
          title={t('Добавить Passkey')}
          confirm={t('Создать Passkey')}
          variant="primary"
          recovery={recovery}
          action={action}
          onConfirm={(code) => action.run('add', () => add(code))}
          onClose={() => setIsAskingCode(false)}
        >
          {t('Браузер откроет системное окно Face ID, Touch ID или Windows Hello.')}
        </ConfirmDialog>
      )}
    </>
  );
}
