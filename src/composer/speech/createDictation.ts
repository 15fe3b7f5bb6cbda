import type { Store } from '../../engine/store';
import { startBrowserSpeech } from './browserSpeech';
import { Desk, type DictatedMessage, type DictationState, NO_MICROPHONE } from './desk';
import { canCaptureMic } from './micCapture';
import { startLive } from './startLive';
import { startRecording } from './startRecording';
import { getSttService } from './sttStatus';
import { hasDesktopDictation } from './transcribeRecording';

export interface Dictation {
  state: Store<DictationState>;
  start(): Promise<void>;
  /** Ends the recording; its text goes into the message. */
  finish(): void;
  cancel(): void;
  retry(): void;
  attachAudio(): void;
  dismiss(): void;
  hide(): void;
  /** The control is gone. What was said still becomes text. */
  leave(): void;
}

/** Speech for one message, whichever way it is heard. */
export function createDictation(message: DictatedMessage): Dictation {
  const desk = new Desk(message);
  const { state } = desk;
  let attempt = new AbortController();
  /** The user has pressed the button, and the microphone is not there yet. */
  let isStarting = false;

  let wasEmpty = message.isEmpty();
  const unfollow = message.subscribe(() => {
    const isEmpty = message.isEmpty();
    // The message has gone out, and what was told about it with it.
    if (isEmpty && !wasEmpty && state.get().phase === 'idle') desk.clear();
    wasEmpty = isEmpty;
  });

  function begin(): AbortSignal {
    attempt.abort();
    attempt = new AbortController();
    return attempt.signal;
  }

  async function listen(signal: AbortSignal): Promise<void> {
    const service = await getSttService();
    if (signal.aborted) return;
    // Nobody would turn a recording into text.
    const listener =
      service.listener === null && hasDesktopDictation() ? 'Tolva.app' : service.listener;
    if (listener === null && startBrowserSpeech(desk, signal)) return;
    if (service.isLive && canCaptureMic() && typeof AudioContext !== 'undefined') {
      return startLive(desk, signal, listener);
    }
    if (canCaptureMic() && typeof MediaRecorder !== 'undefined') {
      return startRecording(desk, signal, listener);
    }
    if (startBrowserSpeech(desk, signal)) return;
    const text = 'Запись и распознавание речи здесь недоступны. Прикрепите аудиофайл через «Плюс».';
    desk.fail({ text });
  }

  return {
    state,
    async start() {
      const { phase } = state.get();
      if (isStarting || phase === 'recording' || phase === 'transcribing') return;
      const signal = begin();
      desk.clear();
      isStarting = true;
      try {
        await listen(signal);
      } catch {
        if (!signal.aborted) desk.fail({ text: NO_MICROPHONE });
      }
      if (!signal.aborted) isStarting = false;
    },
    finish: () => desk.run?.finish(),
    cancel() {
      const { run } = desk;
      const { phase } = state.get();
      if (phase !== 'recording' && phase !== 'transcribing') return;
      begin();
      run?.undo?.();
      desk.clear();
      desk.rest('Запись отменена. Текст и аудио не добавлены.');
    },
    retry: () => state.get().retry?.run(begin()),
    attachAudio: () => desk.attachAudio(),
    dismiss: () => desk.clear(),
    hide() {
      if (isStarting) {
        begin();
        isStarting = false;
        desk.rest('Запуск микрофона отменён: приложение ушло в фон.');
      } else if (state.get().phase === 'recording') {
        desk.run?.hide();
      }
    },
    leave() {
      unfollow();
      if (isStarting) begin();
      else desk.run?.finish();
      // Nobody is there to press "Retry".
      const keepAudio = () => {
        const { phase, failure } = state.get();
        if (phase === 'error' && failure) desk.attachAudio();
      };
      keepAudio();
      state.subscribe(keepAudio);
    },
  };
}
