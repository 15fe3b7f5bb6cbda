import type { Store } from '../../engine/store';
import { startBrowserSpeech } from './browserSpeech';
import { Desk, type DictatedMessage, type DictationState, NO_MICROPHONE } from './desk';
import { canCaptureMic } from './micCapture';
import { startLive } from './startLive';
import { startRecording } from './startRecording';
import { getSttService } from './sttStatus';
import { transcribeRecording } from './transcribeRecording';

export interface Dictation {
  state: Store<DictationState>;
  start(): Promise<void>;
  /** Ends the recording; its text goes into the message. */
  finish(): void;
  cancel(): void;
  retry(): void;
  /** A service is there: what had to wait for one becomes text. */
  serve(): void;
  attachAudio(): void;
  dismiss(): void;
  hide(): void;
  /** The control is gone. Answers whether something was said that is no text yet. */
  leave(): boolean;
  /** Its person signs out. Answers whether something that is no text yet waits for them. */
  setAside(): boolean;
  forget(): void;
}

/** A working microphone is there sooner than anybody reads this. */
const SLOW_START_MS = 400;

/** Speech for one message, whichever way it is heard. */
export function createDictation(message: DictatedMessage): Dictation {
  const desk = new Desk(message);
  const { state } = desk;
  let attempt = new AbortController();
  /** The user has pressed the button, and the microphone is not there yet. */
  let isStarting = false;

  let wasEmpty = message.isEmpty();
  let lastSent = message.lastSent();
  const unfollow = message.subscribe(() => {
    const isEmpty = message.isEmpty();
    const { phase, isLive } = state.get();
    // The message has gone out, and what was told about it with it.
    if (isEmpty && !wasEmpty && phase === 'idle') desk.clear();
    wasEmpty = isEmpty;
    const sent = message.lastSent();
    if (!sent || sent === lastSent) return;
    lastSent = sent;
    // What was said meanwhile begins the next message. Live words stood in the one that went out.
    if (phase === 'recording' && !isLive) desk.run?.finish();
  });

  function begin(): AbortSignal {
    attempt.abort();
    attempt = new AbortController();
    isStarting = false;
    return attempt.signal;
  }

  async function listen(signal: AbortSignal): Promise<void> {
    const { isLive, listener } = await getSttService();
    if (signal.aborted) return;
    // Nobody would turn a recording into text.
    if (listener === null && (await startBrowserSpeech(desk, signal, start))) return;
    if (signal.aborted) return;
    if (isLive && canCaptureMic() && typeof AudioContext !== 'undefined') {
      return startLive(desk, signal, listener);
    }
    if (canCaptureMic() && typeof MediaRecorder !== 'undefined') {
      return startRecording(desk, signal, listener);
    }
    if (await startBrowserSpeech(desk, signal)) return;
    const text = 'Запись и распознавание речи здесь недоступны. Прикрепите аудиофайл через «Плюс».';
    if (!signal.aborted) desk.fail({ text });
  }

  async function start(): Promise<void> {
    const { phase } = state.get();
    if (isStarting || phase === 'recording' || phase === 'transcribing') return;
    const signal = begin();
    desk.clear();
    isStarting = true;
    const slow = setTimeout(() => {
      if (!signal.aborted) state.set({ note: { text: 'Подключаем…' } });
    }, SLOW_START_MS);
    try {
      await listen(signal);
    } catch {
      if (!signal.aborted) desk.fail({ text: NO_MICROPHONE });
    }
    clearTimeout(slow);
    if (!signal.aborted) isStarting = false;
  }

  return {
    state,
    start,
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
    serve() {
      const { failure, retry } = state.get();
      if (failure === 'not-configured') retry?.run(begin());
    },
    attachAudio: () => desk.attachAudio(),
    dismiss() {
      if (isStarting) begin();
      desk.clear();
    },
    hide() {
      if (isStarting) {
        begin();
        desk.rest('Запуск микрофона отменён: приложение ушло в фон.');
      } else if (state.get().phase === 'recording') {
        desk.run?.hide();
      }
    },
    leave() {
      if (isStarting) {
        begin();
        desk.clear();
      }
      desk.run?.finish();
      return state.get().phase !== 'idle';
    },
    setAside() {
      if (isStarting || desk.run?.keepsNoSound) return false;
      const before = state.get();
      if (before.phase === 'idle') return false;
      if (before.phase === 'error') return before.audio !== null;
      const retry = desk.run?.retry;
      // At its usual end live speech is heard once more, by then for whoever comes next.
      desk.run?.hide();
      // The recorder gives its sound a moment later.
      const keep = () => {
        const { phase, audio } = state.get();
        if (phase === 'recording' || !audio) return;
        unwatch();
        // Nobody else's service hears it.
        begin();
        const run = (again: AbortSignal) => void transcribeRecording(desk, again, audio);
        const text = 'Запись ждала вас здесь. Аудио сохранено.';
        desk.fail({ text }, { failure: 'not-configured', retry: retry ?? { isLive: false, run } });
      };
      const unwatch = state.subscribe(keep);
      keep();
      return true;
    },
    forget() {
      begin();
      unfollow();
      desk.clear();
    },
  };
}
