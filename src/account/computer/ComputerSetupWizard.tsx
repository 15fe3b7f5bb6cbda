/*
 * Leads the user through account, access and completion, and keeps Continue locked until the
 * current step is satisfied. The desktop bridge decides the second step: with it both macOS
 * permissions are needed, without it a browser in the 'ready' state. The wizard owns the step
 * number and the hooks' state and hands them to the step components, so going back and forth does
 * not lose what is already known. Finishing or postponing stores the outcome before onClose runs.
 */
import { CircleCheck } from 'lucide-react';
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useBrowserSettings } from '../../computers/browserSettings/useBrowserSettings';
import { hasDesktopBridge } from '../../engine/desktopBridge';
import { deviceStorage } from '../../engine/deviceStorage';
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { AccountStep } from './AccountStep';
import { BrowserStep } from './BrowserStep';
import { PermissionsStep } from './PermissionsStep';
import { SetupProgress } from './SetupProgress';
import { usePermissions } from './usePermissions';
import './ComputerSetupWizard.css';

const COMPUTER_SETUP_DONE_KEY = 'tolva-468-computer-setup-v1';

/**
 * The stored JSON has a single key whose value is a time in milliseconds, such as {"completedAt":
 * 1700000000000}, so a reader can tell a finished setup from a postponed one.
 */
const saveOutcome = (outcome: 'deferredAt' | 'completedAt') =>
  deviceStorage.write(COMPUTER_SETUP_DONE_KEY, JSON.stringify({ [outcome]: Date.now() }));

/** Stays true after the first connection, also while the session is being checked again. */
function useIsConnected(): boolean {
  const { engine } = useWorkspace();
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const [wasConnected, setWasConnected] = useState(isConnected);
  // Setting state during render makes React render again at once, before the children. The
  // wasConnected check is what stops this from looping.
  if (isConnected && !wasConnected) setWasConnected(true);
  return isConnected || wasConnected;
}

interface ComputerSetupWizardProps {
  onClose: () => void;
  /** Opens the desktop app at once, to sign in this window. */
  autoConnect?: boolean;
}

/**
 * Sets up a computer for the bots in three steps. Only the desktop app can show them this computer's
 * screen. Without it, they get a browser on the engine's computer.
 */
export function ComputerSetupWizard({ onClose, autoConnect = false }: ComputerSetupWizardProps) {
  const { t } = useI18n();
  const isConnected = useIsConnected();
  const [step, setStep] = useState(1);
  // The function is passed, not called, so React runs it on the first render only. The kind of
  // step 2 therefore cannot change while the wizard is open.
  const [hasApp] = useState(hasDesktopBridge);
  const [link] = useState(
    () => `tolva://connect?return=${encodeURIComponent(window.location.origin)}`,
  );
  // The argument is true only while step 2 is shown, yet the hook stays mounted here, so step 3
  // and a return to step 2 use the same state.
  const known = usePermissions(step === 2);
  const browser = useBrowserSettings();
  const { accessibility, screenRecording } = known.permissions;
  // Settings that have not loaded give undefined, which is not 'ready', so Continue stays locked
  // until a reply arrives.
  const isReady = hasApp ? accessibility && screenRecording : browser.settings?.state === 'ready';

  // A ref survives repeated effect runs without causing a render, so the app is opened at most
  // once per mount, even if the effect runs again before the sign-in completes.
  const hasOpenedApp = useRef(false);
  useEffect(() => {
    if (!autoConnect || isConnected || hasOpenedApp.current) return;
    hasOpenedApp.current = true;
    window.location.assign(link);
  }, [autoConnect, isConnected, link]);

  const finish = (outcome: 'deferredAt' | 'completedAt') => {
    saveOutcome(outcome);
    onClose();
  };
  // The detail of a click event counts clicks in a row: 1 for a single click, 2 for the second of
  // a double click, and 0 from the keyboard, which passes.
  const goToNextStep = ({ detail: clicks }: MouseEvent) => {
    // The second click of a double click would skip a step.
    if (clicks > 1) return;
    // The browser settings cannot be loaded before the sign-in.
    if (!hasApp && step === 1) void browser.load();
    // The footer uses this handler for steps 1 and 2 only, so the step never goes above 3.
    setStep(step + 1);
  };
  // Leaves without saving an outcome, since entering a code continues the sign-in elsewhere and
  // the setup is neither finished nor postponed.
  const enterCode = () => {
    emitPageEvent('tolva:enter-pairing-code');
    onClose();
  };
  const names = [
    t('Подключите аккаунт'),
    hasApp ? t('Системные разрешения') : t('Браузер для ботов'),
    t('Настройка завершена'),
  ];
  return (
    <div className="computer-setup-468" data-step={step}>
      <SetupProgress step={step} names={names} />
      <section>
        {step === 1 && (
          <AccountStep isConnected={isConnected} link={link} onEnterCode={enterCode} />
        )}
        {step === 2 &&
          (hasApp ? <PermissionsStep known={known} /> : <BrowserStep browser={browser} />)}
        {step === 3 && (
          <div className="computer-setup-468__end">
            <CircleCheck aria-hidden="true" />
            {hasApp && <span className="eyebrow">{t('Настройка завершена')}</span>}
            <h3 id="setup-468-done">
              {hasApp ? t('Tolva настроен и тихо работает в фоне') : t('Настройка завершена')}
            </h3>
            <p>{t('Можно начинать. Никаких команд и дополнительных настроек.')}</p>
          </div>
        )}
      </section>
      <footer className="dialog-actions">
        {step === 2 && (
          <Button variant="ghost" onClick={() => setStep(1)}>
            {t('Назад')}
          </Button>
        )}
        {step < 3 && (
          <Button
            variant="ghost"
            className="setup574__later"
            data-setup574-later=""
            onClick={() => finish('deferredAt')}
          >
            {t('Настроить позже')}
          </Button>
        )}
        <Button
          variant="primary"
          disabled={(step === 1 && !isConnected) || (step === 2 && !isReady)}
          onClick={step < 3 ? goToNextStep : () => finish('completedAt')}
        >
          {step < 3 ? t('Продолжить') : t('Начать работу')}
        </Button>
      </footer>
    </div>
  );
}
