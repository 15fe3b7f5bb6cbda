import type { Store } from '../../engine/store';
import { startBrowserDictation } from './browserDictation';
import {
  type DictatedMessage,
  DictationSession,
  type DictationState,
  NO_MICROPHONE,
} from './DictationSession';
import { canCaptureMic } from './micCapture';
import { startLiveDictation } from './startLiveDictation';
import { startRecording } from './startRecording';
import { getSttService } from './sttService';
import { transcribeRecording } from './transcribeRecording';

export interface Dictation {
  state: Store<DictationState>;
  start(): Promise<void>;
  /** Stops the recording and inserts its text into the draft. */
  finish(): void;
  cancel(): void;
  retry(): void;
  /** Transcribes a recording that has waited for a speech service. */
  transcribeWaiting(): void;
  attachAudio(): void;
  dismiss(): void;
  hide(): void;
  /** Called when the control is unmounted. Returns true if a recording is not transcribed yet. */
  detach(): boolean;
  /** Called when the user signs out. Returns true if a recording is kept for them. */
  suspend(): boolean;
  dispose(): void;
}

/** The note "Connecting…" appears only if the microphone takes longer to start. */
const CONNECTING_NOTE_DELAY_MS = 400;

/**
 * Manages the dictation into one draft: live, with a recording, or with the browser's speech
 * recognition.
 */
export function createDictation(message: DictatedMessage): Dictation {
  const session = new DictationSession(message);
  const { state } = session;
  let attempt = new AbortController();
  /** The user has pressed the button, but the microphone does not record yet. */
  let isStarting = false;

  let wasEmpty = message.isEmpty();
  let lastSent = message.lastSent();
  const unsubscribe = message.subscribe(() => {
    const isEmpty = message.isEmpty();
    const { phase, isLive } = state.get();
    // The message has been sent, so the note about its dictation is outdated.
    if (isEmpty && !wasEmpty && phase === 'idle') session.clear();
    wasEmpty = isEmpty;
    const sent = message.lastSent();
    if (!sent || sent === lastSent) return;
    lastSent = sent;
    // The user has sent a message during the recording. The recorded speech becomes the start of
    // the next message. Live text was already part of the sent message, so its recording is not
    // transcribed again.
    if (phase === 'recording' && !isLive) session.recording?.finish();
  });

  function startAttempt(): AbortSignal {
    attempt.abort();
    attempt = new AbortController();
    isStarting = false;
    return attempt.signal;
  }

  async function startRecognition(signal: AbortSignal): Promise<void> {
    const { isLive, serviceName } = await getSttService();
    if (signal.aborted) return;
    // No service is configured, so a recording could not be transcribed.
    if (serviceName === null && (await startBrowserDictation(session, signal, start))) return;
    if (signal.aborted) return;
    if (isLive && canCaptureMic() && typeof AudioContext !== 'undefined') {
      return startLiveDictation(session, signal, serviceName);
    }
    if (canCaptureMic() && typeof MediaRecorder !== 'undefined') {
      return startRecording(session, signal, serviceName);
    }
    if (await startBrowserDictation(session, signal)) return;
    const text = 'Запись и распознавание речи здесь недоступны. Прикрепите аудиофайл через «Плюс».';
    if (!signal.aborted) session.fail({ text });
  }

  async function start(): Promise<void> {
    const { phase } = state.get();
    if (isStarting || phase === 'recording' || phase === 'transcribing') return;
    const signal = startAttempt();
    session.clear();
    isStarting = true;
    const noteTimer = setTimeout(() => {
      if (!signal.aborted) state.set({ note: { text: 'Подключаем…' } });
    }, CONNECTING_NOTE_DELAY_MS);
    try {
      await startRecognition(signal);
    } catch {
      if (!signal.aborted) session.fail({ text: NO_MICROPHONE });
    }
    clearTimeout(noteTimer);
    if (!signal.aborted) isStarting = false;
  }

  return {
    state,
    start,
    finish: () => session.recording?.finish(),
    cancel() {
      const { recording } = session;
      const { phase } = state.get();
      if (phase !== 'recording' && phase !== 'transcribing') return;
      startAttempt();
      recording?.undo?.();
      session.clear();
      session.setIdle('Запись отменена. Текст и аудио не добавлены.');
    },
    retry: () => state.get().retry?.run(startAttempt()),
    transcribeWaiting() {
      const { failure, retry } = state.get();
      if (failure === 'not-configured') retry?.run(startAttempt());
    },
    attachAudio: () => session.attachAudio(),
    dismiss() {
      if (isStarting) startAttempt();
      session.clear();
    },
    hide() {
      if (isStarting) {
        startAttempt();
        session.setIdle('Запуск микрофона отменён: приложение ушло в фон.');
      } else if (state.get().phase === 'recording') {
        session.recording?.hide();
      }
    },
    detach() {
      if (isStarting) {
        startAttempt();
        session.clear();
      }
      session.recording?.finish();
      return state.get().phase !== 'idle';
    },
    suspend() {
      if (isStarting || session.recording?.hasNoAudio) return false;
      const current = state.get();
      if (current.phase === 'idle') return false;
      if (current.phase === 'error') return current.audio !== null;
      const retry = session.recording?.retry;
      // `finish` would send the audio for a final transcription, possibly with the session of the
      // next user. `hide` only saves it.
      session.recording?.hide();
      // The recorder delivers its data asynchronously.
      const saveForLater = () => {
        const { phase, audio } = state.get();
        if (phase === 'recording' || !audio) return;
        stopWaiting();
        // Aborts the running transcription, so that the next user's speech service does not get
        // the recording.
        startAttempt();
        const run = (again: AbortSignal) => void transcribeRecording(session, again, audio);
        const text = 'Запись ждала вас здесь. Аудио сохранено.';
        session.fail(
          { text },
          { failure: 'not-configured', retry: retry ?? { isLive: false, run } },
        );
      };
      const stopWaiting = state.subscribe(saveForLater);
      saveForLater();
      return true;
    },
    dispose() {
      startAttempt();
      unsubscribe();
      session.clear();
    },
  };
}
