import { getConfig } from '../../engine/endpoints/config';
import { endLiveCall, getLiveCall, type LiveCall } from '../../engine/endpoints/live';
import { engineErrorText } from '../../engine/errorTexts';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { createStore } from '../../engine/store';
import { translate } from '../../i18n/translate';
import { isLiveVoiceReady } from '../../models/voice/liveVoice';
import { muteChat } from '../../models/voice/muteChat';
import type { EngineState } from '../../shell/engineState/types';
import { appendToDraft, getComposerState } from '../composerState';
import { endDictations } from '../speech/dictations';
import { callEndText, callErrorText } from './callErrors';
import type { CallSound, RelayCallHooks } from './callTypes';
import {
  EMPTY_TRANSCRIPT,
  type LiveChannelEvent,
  type LiveTranscript,
  parseLiveChannelEvent,
  reduceLiveCaptions,
  truncateCaption,
  truncateHeard,
} from './captions';
import { openCall } from './openCall';
import { createVoicePlayer } from './voicePlayer';
import type { WebRtcHooks } from './webRtcCall';

interface CallValues {
  config: EngineConfig | null;
  call: LiveCall | null;
  /** False if the call runs in another window or on another device. */
  hasSound: boolean;
  startedAt: number;
  isMuted: boolean;
  /** A call is being started or ended. */
  isBusy: boolean;
  error: string | null;
  /** Whether the browser blocks the voice until the user presses a button. */
  isSoundBlocked: boolean;
  transcript: LiveTranscript;
}

/** How long the last recognised words stay visible. */
const HEARD_LIFETIME_MS = 2500;

const disconnectedValues = { hasSound: false, isSoundBlocked: false, transcript: EMPTY_TRANSCRIPT };

export type CallStore = ReturnType<typeof createCallStore>;

/** Manages the live call of a workspace. All call controls of the page share it. */
export function createCallStore(engine: EngineState) {
  const { api } = engine;
  const store = createStore<CallValues>({
    ...disconnectedValues,
    config: null,
    call: null,
    startedAt: 0,
    isMuted: false,
    isBusy: false,
    error: null,
  });
  const voicePlayer = createVoicePlayer((state) =>
    store.set({
      isSoundBlocked: state !== 'playing',
      ...(state === 'failed' && {
        error: translate('Нажмите ещё раз, чтобы разрешить звук звонка.'),
      }),
    }),
  );
  let sound: CallSound | null = null;
  /** Identifies the running call. Events of earlier calls are ignored. */
  let currentCall: object | null = null;
  let resumeChatSpeech = () => {};
  let heardTimer: ReturnType<typeof setTimeout> | undefined;

  function disconnect(): void {
    currentCall = null;
    sound?.close();
    sound = null;
    voicePlayer.setVoice(null);
    resumeChatSpeech();
    clearTimeout(heardTimer);
    window.removeEventListener('pagehide', endOnLeave);
    store.set(disconnectedValues);
  }

  /**
   * Ends a call that was closed by the service or the page. The engine is informed, because the
   * call cannot be resumed.
   */
  function endCall(error: string | null = null): void {
    const { call } = store.get();
    disconnect();
    store.set({ call: null, ...(error && { error }) });
    if (call) endLiveCall(api, call.id).catch(() => {});
  }

  function endOnLeave(): void {
    if (currentCall) endCall();
  }

  const updateTranscript = (change: Partial<LiveTranscript>) =>
    store.set(({ transcript }) => ({ transcript: { ...transcript, ...change } }));

  function onEvent(event: LiveChannelEvent): void {
    const closeEvent = parseLiveChannelEvent(event);
    if (closeEvent) {
      const { message } = closeEvent;
      endCall(message && translate('Звонок завершён: {value0}', { value0: message }));
      return;
    }
    store.set(({ transcript }) => ({ transcript: reduceLiveCaptions(transcript, event) }));
    if (event.type !== 'session.input_transcript.delta') return;
    clearTimeout(heardTimer);
    heardTimer = setTimeout(() => updateTranscript({ heard: '' }), HEARD_LIFETIME_MS);
  }

  function endRelayCall(reason: string, unsentText: string): void {
    const threadId = store.get().call?.threadId;
    if (threadId && unsentText) appendToDraft(getComposerState(engine), threadId, unsentText);
    endCall(callEndText(reason));
  }

  /** Creates the callbacks of a call. They do nothing once another call is running. */
  function createHooks(callKey: object): WebRtcHooks & RelayCallHooks {
    const ifCurrent =
      <Args extends unknown[]>(act: (...args: Args) => void) =>
      (...args: Args) => {
        if (currentCall === callKey) act(...args);
      };
    return {
      onEvent: ifCurrent(onEvent),
      onVoice: ifCurrent(voicePlayer.setVoice),
      onLost: ifCurrent(() => endCall()),
      onConnect() {},
      onUserText: ifCurrent((text) =>
        updateTranscript({
          caption: truncateCaption(text),
          heard: truncateHeard(text),
          phrase: text,
        }),
      ),
      onAgentText: ifCurrent((text) => updateTranscript({ caption: truncateCaption(text) })),
      onNotice: ifCurrent((error) => store.set({ error })),
      onEnd: ifCurrent(endRelayCall),
    };
  }

  /**
   * Loads the settings again, because the voice service may have been changed on another device.
   */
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

    /** Calls the selected bot. Returns "unready" if no voice service is configured. */
    async start(): Promise<'running' | 'unready' | 'failed'> {
      const { selection } = engine.get();
      const { isBusy, call } = store.get();
      if (!selection || isBusy || call) return 'running';
      store.set({ isBusy: true, error: null });
      const callKey = {};
      try {
        const config = await loadConfig();
        if (!isLiveVoiceReady(config)) return 'unready';
        currentCall = callKey;
        endDictations(engine);
        const opened = await openCall(api, config, selection, createHooks(callKey));
        if (currentCall !== callKey) {
          // The call was ended, or the last call button was unmounted, before the connection was
          // ready.
          opened.sound.close();
          endLiveCall(api, opened.callId).catch(() => {});
          return 'failed';
        }
        sound = opened.sound;
        resumeChatSpeech = muteChat();
        window.addEventListener('pagehide', endOnLeave);
        store.set({
          call: { id: opened.callId, ...selection, muted: false },
          hasSound: true,
          startedAt: Date.now(),
          isMuted: false,
        });
        return 'running';
      } catch (error) {
        if (currentCall === callKey) disconnect();
        store.set({ error: callErrorText(error) });
        return 'failed';
      } finally {
        store.set({ isBusy: false });
      }
    },

    async hangUp(): Promise<void> {
      const { call, isBusy } = store.get();
      if (!call || isBusy) return;
      // Releases the microphone before the request to end the call, because that request may
      // fail.
      disconnect();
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

    playSound: voicePlayer.play,

    /**
     * Shows a call that runs in another window or on another device, or removes it once it has
     * ended there.
     */
    async loadRunningCall(): Promise<void> {
      try {
        const call = await getLiveCall(api);
        if (sound || currentCall || store.get().isBusy) return;
        const startedAt = call?.startedAt ?? Date.now();
        store.set({ call, startedAt, isMuted: call?.muted ?? false });
      } catch {
        // The call is loaded again at the next connection to the engine.
      }
    },

    /**
     * Lets a call control play the voice. The call ends when the last control is unmounted,
     * because the user would have no button left to end it.
     */
    attachAudio(element: HTMLAudioElement): () => void {
      const detachAudio = voicePlayer.attach(element);
      return () => {
        detachAudio();
        if (!voicePlayer.isAttached()) endOnLeave();
      };
    },
  };
}

const storesByEngine = new WeakMap<EngineState, CallStore>();

export function getCallStore(engine: EngineState): CallStore {
  const calls = storesByEngine.get(engine) ?? createCallStore(engine);
  storesByEngine.set(engine, calls);
  return calls;
}
