/*
 * Renders the state of a live screen controller and passes the user's actions back to it. The
 * status, the error, the cover and the buttons are derived from the controller's store; the zoom
 * is kept here, for the label and the toolbar. The desktop itself is drawn by the controller's
 * transport into the element given to targetRef, and the cover is shown with that element whenever
 * there is no usable picture.
 */
import { Keyboard, Maximize, MousePointer2, RefreshCw } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { LumiEye } from '../../bots/eye/LumiEye';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useNow } from '../../shell/kit/useNow';
import { useStore } from '../../shell/kit/useStore';
import { KeyboardInput } from '../vnc/KeyboardInput';
import { ZoomToolbar } from '../zoom/ZoomToolbar';
import { clampZoom, nextZoomStep } from '../zoom/zoom';
import type { LiveScreenController, LiveScreenState } from './liveScreenController';
import { formatLeaseTtl, liveScreenStatusText } from './liveScreenStatusText';
import { ScreenCover } from './ScreenCover';
import './LiveScreenView.css';

interface LiveScreenViewProps {
  screen: LiveScreenController;
  targetRef: (element: HTMLElement | null) => void;
  onClose: () => void;
  /** Connects another desktop. */
  onChoose?: (() => void) | undefined;
}

function TimeLeft({ expiresAt }: { expiresAt: number }) {
  const { t } = useI18n();
  // Reading the clock here limits the update four times a second to this small element instead of
  // the whole view.
  const now = useNow(250);
  return (
    <span className="live-screen__time" role="timer" aria-label={t('Осталось времени аренды')}>
      <small aria-hidden="true">{t('TTL')}</small> {formatLeaseTtl(expiresAt, now)}
    </span>
  );
}

/**
 * The countdown sits outside the aria-live element, so a screen reader announces changes of the
 * status but not each new time. It appears only while the lease has an end time.
 */
function StatusLine({ state }: { state: LiveScreenState }) {
  const { t } = useI18n();
  const isControlled = state.phase === 'controlled';
  return (
    <div className="live-screen__status">
      <LumiEye seed="tolva-live-screen" state={isControlled ? 'working' : 'idle'} size={30} />
      <div className="live-screen__words" aria-live="polite">
        <strong>{liveScreenStatusText(state)}</strong>
        <small>
          {isControlled
            ? t('Fencing lease · только это устройство')
            : t('VM и браузер · защищённый канал')}
        </small>
      </div>
      {state.lease.expiresAt !== null && <TimeLeft expiresAt={state.lease.expiresAt} />}
    </div>
  );
}

function LeaseError({ state: { errorCode, phase } }: { state: LiveScreenState }) {
  const { t } = useI18n();
  // In the blocked phase the cover already explains the stop, so only lease_held is still shown
  // here. The code "network" gives a message while watching and none when blocked.
  if (!errorCode || (phase === 'blocked' && errorCode !== 'lease_held')) return null;
  return (
    <p className="live-screen__problem" role="alert">
      {errorCode === 'lease_held'
        ? t('Управление у другого устройства. Попробуйте снова, когда оно явно вернёт управление.')
        : t('Запрос не выполнен. Экран и ввод остаются заблокированы.')}
    </p>
  );
}

const busyPhases = ['acquiring', 'handing-back', 'connecting'];

function LiveScreenActions({
  screen,
  state,
}: {
  screen: LiveScreenController;
  state: LiveScreenState;
}) {
  const { t } = useI18n();
  const { phase, stopReason } = state;
  const isBusy = busyPhases.includes(phase);
  // The state says whether a lease is left to give back; the phase list hides the button during a
  // transition. Blocked is included because a lost connection keeps the lease, and watching
  // because reconnecting after that only watches again.
  const canHandBack = state.canHandBack && ['controlled', 'blocked', 'watching'].includes(phase);
  // handBack is wrapped so that the click event does not land in its reopen parameter. The other
  // two methods take no arguments.
  return (
    <div className="live-screen__buttons">
      {phase === 'blocked' && stopReason !== 'local' && (
        <Button onClick={screen.open}>
          <RefreshCw size={16} aria-hidden="true" /> {t('Переподключить')}
        </Button>
      )}
      {canHandBack && (
        <Button variant="primary" onClick={() => screen.handBack()}>
          {t('Вернуть агенту')}
        </Button>
      )}
      {(phase === 'watching' || isBusy) && (
        <Button
          variant={canHandBack ? 'secondary' : 'primary'}
          disabled={isBusy}
          onClick={screen.takeControl}
        >
          {isBusy ? <Spinner /> : <MousePointer2 size={16} aria-hidden="true" />}
          {phase === 'acquiring' ? t('Берём управление…') : t('Взять управление')}
        </Button>
      )}
    </div>
  );
}

/** A remote desktop with its status, zoom, keyboard and control buttons. */
export function LiveScreenView({ screen, targetRef, onClose, onChoose }: LiveScreenViewProps) {
  const { t } = useI18n();
  const state = useStore(screen, (now) => now);
  const viewport = useRef<HTMLDivElement>(null);
  const keyboard = useRef<{ focus(): void }>(null);
  const [zoom, setZoom] = useState(1);
  const { phase, transportReady, inputEnabled, stopReason } = state;
  const isCovered = !transportReady || phase === 'blocked';

  useEffect(() => {
    const element = viewport.current;
    // The reset button only sends zoom 1 to the screen and does not set this state, so after a
    // reset the label follows through this event.
    const updateZoom = (event: Event) => setZoom((event as CustomEvent<{ z: number }>).detail.z);
    element?.addEventListener('seq61zoom', updateZoom);
    return () => element?.removeEventListener('seq61zoom', updateZoom);
  }, []);
  const isControlled = phase === 'controlled';
  // biome-ignore lint/correctness/useExhaustiveDependencies: either change opens a new connection, which starts without zoom
  useEffect(() => {
    if (transportReady) setZoom(1);
  }, [transportReady, isControlled]);

  const step = (direction: 'in' | 'out') => {
    // The local value is set at once and does not wait for the zoom event. No point is passed on,
    // so the screen zooms around its middle.
    const next = clampZoom(nextZoomStep(zoom, direction));
    setZoom(next);
    screen.setZoom(next);
  };

  // The surface stays mounted under the cover: removing it would call targetRef with null and
  // leave the controller without a target.
  return (
    <div
      className="live-screen"
      data-phase={phase}
      data-stop-reason={stopReason ?? ''}
      data-input-enabled={inputEnabled}
      data-transport-ready={transportReady}
    >
      <StatusLine state={state} />
      <LeaseError state={state} />
      <div
        ref={viewport}
        className={`live-screen__viewport ${isCovered ? 'is-covered' : ''}`.trim()}
      >
        <section
          ref={targetRef}
          className="live-screen__surface"
          aria-label={t('Удалённый экран VM и браузера')}
        />
        {isCovered && <ScreenCover state={state} onClose={onClose} onChoose={onChoose} />}
        <span className="live-screen__zoom" aria-hidden="true">
          {Math.round(zoom * 100)}%
        </span>
      </div>
      <div className="live-screen__tools" role="toolbar" aria-label={t('Инструменты экрана')}>
        {transportReady ? (
          <ZoomToolbar
            compact
            testId="dialog"
            zoom={zoom}
            onIn={() => step('in')}
            onOut={() => step('out')}
            onReset={() => screen.setZoom(1)}
          />
        ) : (
          <IconButton label={t('Вписать экран')} disabled>
            <Maximize size={16} aria-hidden="true" />
          </IconButton>
        )}
        <small>{t('Pinch · tap · long press · scroll')}</small>
        <IconButton
          label={t('Открыть клавиатуру')}
          disabled={!inputEnabled}
          onClick={() => keyboard.current?.focus()}
        >
          <Keyboard size={18} aria-hidden="true" />
        </IconButton>
      </div>
      <KeyboardInput ref={keyboard} sendKey={screen.sendKey} isOn={inputEnabled} />
      <footer className="live-screen__foot">
        <small>
          {isControlled
            ? t(
                'Агент продолжит только после явного возврата. Сворачивание, обрыв и отзыв сразу блокируют экран.',
              )
            : t('Управляет только один человек · экран и ввод не записываются')}
        </small>
        <LiveScreenActions screen={screen} state={state} />
      </footer>
    </div>
  );
}
