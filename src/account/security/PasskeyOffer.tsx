import { Fingerprint } from 'lucide-react';
import { useEffect, useId, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { listPasskeys } from '../passkeys/listPasskeys';
import { passkeySupportHere } from '../passkeys/passkeySupport';
import { registerPasskey } from '../passkeys/registerPasskey';
import { passkeyDeviceLabel, passkeyOfferMemory, shouldOfferPasskey } from './passkeyOffer';
import { codeOf } from './securityErrors';
import { useAboveComposer } from './useAboveComposer';
import './PasskeyOffer.css';

type Phase = 'hidden' | 'offer' | 'busy' | 'done' | 'cancelled' | 'failed';

const CALM_MS = 1200;

const isMac = () => /mac/i.test(navigator.platform);

/** Suggests once, a moment after the workspace has opened, to sign in with a passkey from now on. */
export function PasskeyOffer({ enabled }: { enabled: boolean }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // At the engine's own computer nobody signs in, and a device that only chats may add none.
  const mayAdd = useStore(
    engine,
    ({ session }) => session?.kind === 'session' && session.scopes.includes('admin'),
  );
  const isWanted = enabled && mayAdd;
  const [phase, setPhase] = useState<Phase>('hidden');
  const [rpId, setRpId] = useState('');
  const card = useRef<HTMLDivElement>(null);
  const titleId = useId();
  const memory = useStore(passkeyOfferMemory, (state) => state);
  // Somebody may have added one in the settings meanwhile.
  const isAnswered = phase === 'offer' && memory !== null;
  const isShown = isWanted && phase !== 'hidden' && !isAnswered;
  useAboveComposer(card, isShown);

  useEffect(() => {
    if (!isWanted || passkeyOfferMemory.read() !== null) return;
    let isCurrent = true;
    const look = async () => {
      const status = await listPasskeys(engine.api);
      const isOffered = shouldOfferPasskey({
        activeCount: status.items.filter(({ revokedAt }) => !revokedAt).length,
        serverSupported: status.supported,
        environmentSupported: passkeySupportHere(status.rpId).supported,
        memory: passkeyOfferMemory.read(),
      });
      if (!isCurrent || !isOffered) return;
      setRpId(status.rpId);
      setPhase('offer');
    };
    const timer = setTimeout(() => look().catch(() => {}), CALM_MS);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [engine, isWanted]);

  if (!isShown) return null;

  const enable = async () => {
    setPhase('busy');
    try {
      await registerPasskey(engine.api, passkeyDeviceLabel(), { rpId });
      passkeyOfferMemory.set('enabled');
      setPhase('done');
    } catch (failure) {
      passkeyOfferMemory.set('dismissed');
      setPhase(codeOf(failure) === 'passkey_cancelled' ? 'cancelled' : 'failed');
    }
  };
  const hide = () => setPhase('hidden');
  const refuse = () => {
    passkeyOfferMemory.set('dismissed');
    hide();
  };
  const isBusy = phase === 'busy';
  const statuses: Partial<Record<Phase, string>> = {
    done: t('Готово — теперь можно входить через Face ID / Touch ID.'),
    cancelled: t(isMac() ? 'seq73.pk_mac_hint' : 'seq73.pk_other_hint'),
    failed: t('Не удалось включить Passkey. Попробуйте позже в Настройках → Passkeys и 2FA.'),
  };
  const status = statuses[phase];
  return (
    <div
      ref={card}
      role="dialog"
      aria-modal="false"
      aria-labelledby={titleId}
      className="passkey-offer574"
      data-passkey-offer574={phase}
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
  );
}
