import { getConfig } from '../../engine/endpoints/config';
import { endLiveCall, getLiveCall, type LiveCall } from '../../engine/endpoints/live';
import { engineErrorText } from '../../engine/errorTexts';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { silenceChat } from '../../models/voice/callVoice';
import { isLiveVoiceReady } from '../../models/voice/liveVoice';
import type { EngineState } from '../../shell/engineState/types';
import { callEndText, callFailureText } from './callFailures';
import type { CallSound, RelayCallHooks } from './callTypes';
import {
  EMPTY_TRANSCRIPT,
  type LiveChannelEvent,
  type LiveTranscript,
  lastOfHeard,
  parseLiveChannelEvent,
  reduceLiveCaptions,
} from './captions';
import { openCall } from './openCall';
import { createSpeaker } from './speaker';
import type { WebRtcHooks } from './webRtcCall';

interface CallValues {
  config: EngineConfig | null;
  call: LiveCall | null;
  /** Whether one hears and speaks here, and not in another window or on another device. */
  hasSound: boolean;
  startedAt: number;
  isMuted: boolean;
  /** A call is being opened or ended. */
  isBusy: boolean;
  error: string | null;
  /** The voice waits for a press. */
  isSoundBlocked: boolean;
  transcript: LiveTranscript;
}

/** How long a phrase counts as heard just now. */
const HEARD_MS = 2500;

const silent = { hasSound: false, isSoundBlocked: false, transcript: EMPTY_TRANSCRIPT };

export type Calls = ReturnType<typeof createCalls>;

/** The live call of a workspace. All its controls in the page show and steer the same one. */
export function createCalls(engine: EngineState) {
  const { api } = engine;
  const store = createStore<CallValues>({
    ...silent,
    config: null,
    call: null,
    startedAt: 0,
    isMuted: false,
    isBusy: false,
    error: null,
  });
  const speaker = createSpeaker((state) =>
    store.set({
      isSoundBlocked: state !== 'playing',
      ...(state === 'failed' && {
        error: translate('Нажмите ещё раз, чтобы разрешить звук звонка.'),
      }),
    }),
  );
  let sound: CallSound | null = null;
  /** The call whose events count. */
  let current: object | null = null;
  let letChatSpeak = () => {};
  let heardTimer: ReturnType<typeof setTimeout> | undefined;

  function tearDown(): void {
    current = null;
    sound?.close();
    sound = null;
    speaker.setVoice(null);
    letChatSpeak();
    clearTimeout(heardTimer);
    window.removeEventListener('pagehide', leave);
    store.set(silent);
  }

  /** Ends what has come to its end by itself; nobody could hear that call again. */
  function finish(error: string | null = null): void {
    const { call } = store.get();
    tearDown();
    store.set({ call: null, ...(error && { error }) });
    if (call) endLiveCall(api, call.id).catch(() => {});
  }

  function leave(): void {
    if (current) finish();
  }

  const changeTranscript = (change: Partial<LiveTranscript>) =>
    store.set(({ transcript }) => ({ transcript: { ...transcript, ...change } }));

  function onEvent(event: LiveChannelEvent): void {
    const end = parseLiveChannelEvent(event);
    if (end) {
      const { message } = end;
      finish(message && translate('Звонок завершён: {value0}', { value0: message }));
      return;
    }
    store.set(({ transcript }) => ({ transcript: reduceLiveCaptions(transcript, event) }));
    if (event.type !== 'session.input_transcript.delta') return;
    clearTimeout(heardTimer);
    heardTimer = setTimeout(() => changeTranscript({ heard: '' }), HEARD_MS);
  }

  /** What a call may report, for as long as it is the one that runs. */
  function hooksOf(own: object): WebRtcHooks & RelayCallHooks {
    const whileOwn =
      <Args extends unknown[]>(act: (...args: Args) => void) =>
      (...args: Args) => {
        if (current === own) act(...args);
      };
    return {
      onEvent: whileOwn(onEvent),
      onVoice: whileOwn(speaker.setVoice),
      onLost: whileOwn(() => finish()),
      connected() {},
      heard: whileOwn((text) =>
        changeTranscript({ caption: text, heard: lastOfHeard(text), phrase: text }),
      ),
      said: whileOwn((text) => changeTranscript({ caption: text })),
      notice: whileOwn((error) => store.set({ error })),
      ended: whileOwn((reason) => finish(callEndText(reason))),
    };
  }

  /** The service may have been changed on another device. */
  async function loadConfig(): Promise<EngineConfig> {
    const config = await getConfig(api);
    store.set({ config });
    return config;
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    setConfig: (config: EngineConfig) => store.set({ config }),
    clearError: () => store.set({ error: null }),

    /** Calls the selected bot. "unready" means that no service is set up for it. */
    async start(): Promise<'running' | 'unready' | 'failed'> {
      const { selection } = engine.get();
      const { isBusy, call } = store.get();
      if (!selection || isBusy || call) return 'running';
      store.set({ isBusy: true, error: null });
      const own = {};
      try {
        const config = await loadConfig();
        if (!isLiveVoiceReady(config)) return 'unready';
        current = own;
        const opened = await openCall(api, config, selection, hooksOf(own));
        if (current !== own) {
          // It has ended, or the control has gone, before it stood.
          opened.sound.close();
          endLiveCall(api, opened.callId).catch(() => {});
          return 'failed';
        }
        sound = opened.sound;
        letChatSpeak = silenceChat();
        window.addEventListener('pagehide', leave);
        store.set({
          call: { id: opened.callId, ...selection, muted: false },
          hasSound: true,
          startedAt: Date.now(),
          isMuted: false,
        });
        return 'running';
      } catch (error) {
        if (current === own) tearDown();
        store.set({ error: callFailureText(error) });
        return 'failed';
      } finally {
        store.set({ isBusy: false });
      }
    },

    async hangUp(): Promise<void> {
      const { call, isBusy } = store.get();
      if (!call || isBusy) return;
      // Whatever the engine answers, nobody listens from here on.
      tearDown();
      store.set({ isBusy: true, error: null });
      try {
        await endLiveCall(api, call.id);
        store.set({ call: null });
      } catch (error) {
        store.set({ error: engineErrorText(error) });
      } finally {
        store.set({ isBusy: false });
      }
    },

    toggleMute(): void {
      const isMuted = !store.get().isMuted;
      sound?.setMuted(isMuted);
      store.set({ isMuted });
    },

    playSound: speaker.play,

    /** Shows a call that runs elsewhere, and forgets one that has ended there. */
    async adopt(): Promise<void> {
      try {
        const call = await getLiveCall(api);
        if (sound || current || store.get().isBusy) return;
        const startedAt = call?.startedAt ?? Date.now();
        store.set({ call, startedAt, isMuted: call?.muted ?? false });
      } catch {
        // The next connection asks again.
      }
    },

    /** Lets a control play the voice. A call ends with the last control that could hang it up. */
    attach(element: HTMLAudioElement): () => void {
      const detach = speaker.attach(element);
      return () => {
        detach();
        if (!speaker.isAttached()) leave();
      };
    },
  };
}

const known = new WeakMap<EngineState, Calls>();

export function callsOf(engine: EngineState): Calls {
  const calls = known.get(engine) ?? createCalls(engine);
  known.set(engine, calls);
  return calls;
}
