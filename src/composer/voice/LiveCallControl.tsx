import { Phone, X } from 'lucide-react';
import { Suspense, useEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { openWritableThread } from '../../shell/engineState/threads/openWritableThread';
import type { Selection } from '../../shell/engineState/types';
import { IconButton } from '../../shell/kit/IconButton';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { callMode } from './callMode';
import { callsOf } from './callState';
import { LiveCallBar } from './LiveCallBar';
import { useCallFocus } from './useCallFocus';
import './LiveCallControl.css';

const LiveVoiceSettings = lazyNamed(
  () => import('./settings/LiveVoiceSettings'),
  'LiveVoiceSettings',
);

const TurnsCallBar = lazyNamed(() => import('./turns/TurnsCallBar'), 'TurnsCallBar');

/** Calls the selected bot, and shows the call while it runs. */
export function LiveCallControl() {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const calls = callsOf(engine);
  const call = useStore(calls, (state) => state.call);
  const hasSound = useStore(calls, (state) => state.hasSound);
  const isBusy = useStore(calls, (state) => state.isBusy);
  const error = useStore(calls, (state) => state.error);
  const isConnected = useStore(engine, (state) => state.authPhase === 'connected');
  const hasBot = useStore(engine, (state) => state.selectedBot !== null);
  const known = useStore(engine, (state) => state.surfaceStatus?.config);
  const saved = useStore(settingsStore, (state) => state.config);
  /** The thread in which a call phrase by phrase has begun. */
  const [turnsIn, setTurnsIn] = useState<Selection | null>(null);
  const [settings, setSettings] = useState<'fresh' | 'asLeft' | null>(null);
  const control = useCallFocus(isBusy);
  const audio = useRef<HTMLAudioElement>(null);
  /** Outlives the window of the settings, but no page. */
  const typedKey = useRef('');

  useEffect(() => (audio.current ? calls.attach(audio.current) : undefined), [calls]);
  useEffect(() => {
    if (isConnected) void calls.adopt();
  }, [calls, isConnected]);
  useEffect(() => {
    if (known) calls.setConfig(known);
  }, [calls, known]);
  // A voice that was just connected in the settings speaks at once.
  useEffect(() => {
    if (saved) calls.setConfig(saved);
  }, [calls, saved]);

  const takeTurns = () => {
    calls.clearError();
    setTurnsIn(engine.get().selection);
  };
  const openSettings = () => {
    calls.clearError();
    setSettings('fresh');
  };
  const start = async () => {
    openWritableThread(engine);
    if (callMode.get() === 'turns') {
      takeTurns();
      return;
    }
    const outcome = await calls.start();
    if (outcome === 'unready') openSettings();
    if (outcome === 'failed') setSettings('asLeft');
  };

  return (
    <div ref={control} className="voice-call-control">
      {/* biome-ignore lint/a11y/useMediaCaption: the words of the call stand in its bar */}
      <audio
        ref={audio}
        className="sr-only"
        data-r19g-live-audio=""
        aria-label={t('Звук живого звонка')}
        autoPlay
        playsInline
      />
      {call && (hasSound || !turnsIn) ? (
        <LiveCallBar calls={calls} call={call} onSettings={openSettings} />
      ) : turnsIn ? (
        <Suspense fallback={null}>
          <TurnsCallBar target={turnsIn} onSettings={openSettings} onEnd={() => setTurnsIn(null)} />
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
            typedKey={typedKey}
            onTakeTurns={() => !turnsIn && takeTurns()}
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
