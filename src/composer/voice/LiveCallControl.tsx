/*
 * Shows the call button or the bar of a running call, and opens the call settings when a call
 * cannot start. There are two kinds of call: `call` lives in the call store, while `turnsTarget`
 * is local state that ends when it is set to null. `start` chooses between them by `callMode`.
 * Effects connect the audio element to the store and pass it the configuration from the engine
 * status and from the saved settings. The audio element stays mounted whichever bar is shown, so
 * the store does not lose it.
 */
import { Phone, X } from 'lucide-react';
import { type RefObject, Suspense, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import type { Selection } from '../../shell/engineState/types';
import { findFocusedControl } from '../../shell/kit/findFocusedControl';
import { IconButton } from '../../shell/kit/IconButton';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { callMode } from './callMode';
import { getCallStore } from './callStore';
import { LiveCallBar } from './LiveCallBar';
import type { UnsavedKey } from './settings/liveVoiceForm';
import './LiveCallControl.css';

const LiveVoiceSettings = lazyNamed(
  () => import('./settings/LiveVoiceSettings'),
  'LiveVoiceSettings',
);

const TurnsCallBar = lazyNamed(() => import('./turnsCall/TurnsCallBar'), 'TurnsCallBar');

/**
 * Moves the keyboard focus between the call button and the bar of the running call when they
 * replace each other.
 */
function useCallFocus(isBusy: boolean): RefObject<HTMLDivElement | null> {
  const control = useRef<HTMLDivElement>(null);
  const hadFocus = useRef(false);
  useLayoutEffect(() => {
    if (isBusy) {
      // Noted when the work begins, because the control that has the focus may be gone when it
      // ends.
      hadFocus.current = findFocusedControl(control.current) !== null;
      return;
    }
    // The body counts as free, because browsers move the focus there when the focused element
    // disappears. If the user has moved to another control meanwhile, the focus stays there.
    const isFree =
      findFocusedControl(control.current) !== null || document.activeElement === document.body;
    // After a start the selector finds a toggle in the bar, such as the mute button, and after
    // hanging up it finds the call button. On the first render `hadFocus` is false, so mounting
    // does not take the focus.
    if (hadFocus.current && isFree) {
      control.current
        ?.querySelector<HTMLElement>('.composer-voice, .live-call-bar [aria-pressed]')
        ?.focus({ preventScroll: true });
    }
    hadFocus.current = false;
  }, [isBusy]);
  return control;
}

/** The call button, and the bar of the running call. */
export function LiveCallControl() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  // Looked up on each render. The effects below depend on it, so the same engine has to give the
  // same store, or they would run again each time.
  const calls = getCallStore(engine);
  const call = useStore(calls, (state) => state.call);
  // Decides which bar wins when both kinds of call exist. A call with sound here comes before a
  // turns call, and one without sound is hidden behind it.
  const hasSound = useStore(calls, (state) => state.hasSound);
  const isBusy = useStore(calls, (state) => state.isBusy);
  const error = useStore(calls, (state) => state.error);
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const hasBot = useStore(engine, (state) => state.selectedBot !== null);
  const statusConfig = useStore(engine, (state) => state.surfaceStatus?.config);
  const savedConfig = useStore(settingsStore, (state) => state.config);
  /** The bot and thread of the running turns call, which sends one phrase at a time to the chat. */
  const [turnsTarget, setTurnsTarget] = useState<Selection | null>(null);
  // `fresh` is set by `openSettings`, which clears the error first. `asLeft` follows a failed
  // start and keeps the error. Null means closed.
  const [settings, setSettings] = useState<'fresh' | 'asLeft' | null>(null);
  // The bar of a call replaces the call button, and the buttons beside it move to its place.
  const isNew = useJustChanged(Boolean(call || turnsTarget));
  const control = useCallFocus(isBusy);
  const audio = useRef<HTMLAudioElement>(null);
  /** Keeps a typed key when the settings are closed, but only until the page is closed. */
  const unsavedKey = useRef<UnsavedKey>(null);

  // Whatever `attachAudio` returns becomes the cleanup of the effect, so it runs on unmount or
  // when the store changes.
  useEffect(() => (audio.current ? calls.attachAudio(audio.current) : undefined), [calls]);
  // Waits for the connection and asks again after each reconnect.
  useEffect(() => {
    if (isConnected) void calls.loadRunningCall();
  }, [calls, isConnected]);
  // Stands before the effect for the saved settings. If both configurations exist on mount, the
  // saved one is set last and wins.
  useEffect(() => {
    if (statusConfig) calls.setConfig(statusConfig);
  }, [calls, statusConfig]);
  // A voice service that was connected in the settings works immediately.
  useEffect(() => {
    if (savedConfig) calls.setConfig(savedConfig);
  }, [calls, savedConfig]);

  const startTurnsCall = () => {
    calls.clearError();
    // Without a selected thread the target is null, so the call button stays.
    setTurnsTarget(engine.get().selection);
  };
  const openSettings = () => {
    calls.clearError();
    setSettings('fresh');
  };
  const start = async () => {
    // Comes before the choice of the mode, because `startTurnsCall` reads the selection as it is
    // after this call.
    openWritableThread(engine);
    if (callMode.get() === 'turns') {
      startTurnsCall();
      return;
    }
    const outcome = await calls.start();
    // Only these two outcomes open the settings. After any other, they stay as they are.
    if (outcome === 'unready') openSettings();
    if (outcome === 'failed') setSettings('asLeft');
  };

  return (
    <div ref={control} className="voice-call-control" data-new={isNew}>
      {/* biome-ignore lint/a11y/useMediaCaption: the call bar shows the spoken words as text */}
      <audio
        ref={audio}
        className="sr-only"
        data-r19g-live-audio=""
        aria-label={t('Звук живого звонка')}
        autoPlay
        playsInline
      />
      {call && (hasSound || !turnsTarget) ? (
        <LiveCallBar calls={calls} call={call} onSettings={openSettings} />
      ) : turnsTarget ? (
        <Suspense fallback={null}>
          <TurnsCallBar
            target={turnsTarget}
            onSettings={openSettings}
            onEnd={() => setTurnsTarget(null)}
          />
        </Suspense>
      ) : (
        <button
          type="button"
          className="composer-voice"
          data-live-voice="true"
          aria-label={t('Начать живой голосовой звонок')}
          title={t('Живой звонок')}
          disabled={!hasBot || !isConnected || isBusy}
          onClick={start}
        >
          {isBusy ? <Spinner /> : <Phone aria-hidden="true" />}
        </button>
      )}
      {settings && (
        <Suspense fallback={null}>
          <LiveVoiceSettings
            calls={calls}
            isFresh={settings === 'fresh'}
            unsavedKey={unsavedKey}
            onStartTurnsCall={() => !turnsTarget && startTurnsCall()}
            onClose={() => setSettings(null)}
          />
        </Suspense>
      )}
      {error && !settings && !call && (
        <p className="live-call-note" role="alert">
          {error}
          <IconButton label={t('Закрыть')} onClick={calls.clearError}>
            <X aria-hidden="true" />
          </IconButton>
        </p>
      )}
    </div>
  );
}
