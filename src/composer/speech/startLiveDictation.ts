import {
  type ActiveRecording,
  type DictationSession,
  DONE,
  NOTHING_HEARD,
} from './DictationSession';
import { describeSttFailure } from './describeSttFailure';
import { captureMic16k, getMicStream, stopStream } from './micCapture';
import { appendDictation, FINAL_TIMEOUT_MS, SlidingDictation } from './slidingDictation';
import { type SttFailure, transcribeAudio } from './sttClient';
import type { SttServiceName } from './sttService';
import { transcribeRecording } from './transcribeRecording';
import { type EndReason, watchMic } from './watchRecording';

const TICK_MS = 2500;
const REFINING = 'Уточняем весь текст…';
const NOT_REFINED = 'Не удалось уточнить текст. Черновик оставлен в поле, аудио сохранено.';

/**
 * Writes the recognised text into the draft while the user speaks. At the end, replaces it with
 * the transcription of the whole recording.
 */
export async function startLiveDictation(
  session: DictationSession,
  attempt: AbortSignal,
  serviceName: SttServiceName,
): Promise<void> {
  const { message } = session;
  const dictation = new SlidingDictation((draft) => write(appendDictation(originalText, draft)));
  const capture = await captureMic16k(
    (block) => dictation.push(block),
    async () => {
      const { stream } = await getMicStream();
      if (attempt.aborted) stopStream(stream);
      attempt.throwIfAborted();
      return stream;
    },
  );
  // Read after the microphone has started, because the user may have typed in the meantime.
  const originalText = message.read();
  let lastText = originalText;
  function write(text: string) {
    lastText = text;
    message.write(text);
  }
  const stopWatching = watchMic(capture.stream, finish);
  const timer = setInterval(() => void dictation.tick(), TICK_MS);
  const lastSent = message.lastSent();
  const unsubscribe = message.subscribe(() => {
    if (message.read() === lastText) return;
    close();
    const isSent = message.lastSent() !== lastSent;
    const untranscribed = isSent && dictation.getUntranscribedAudio();
    // The user has sent the message while speaking. The words that were not transcribed by then
    // become the start of the next message.
    if (untranscribed) {
      // The text of this recording is not in the draft yet, so there is nothing to undo.
      session.recording = null;
      void transcribeRecording(session, attempt, untranscribed);
    } else session.setIdle(isSent ? undefined : 'Диктовка остановлена: текст изменён вручную.');
  });
  attempt.addEventListener('abort', close);

  function release() {
    clearInterval(timer);
    stopWatching();
    capture.stop();
  }
  function close() {
    release();
    unsubscribe();
    dictation.cancel();
  }

  async function finish(reason?: EndReason) {
    if (dictation.closed) return;
    release();
    session.showProgress(REFINING);
    const final = await dictation.finalize();
    if (final.kind === 'cancelled') return;
    unsubscribe();
    session.saveRecording(dictation.wav());
    // The user has signed out during the transcription.
    if (attempt.aborted) return;
    if (final.kind === 'ok') {
      write(appendDictation(originalText, session.clean(final.text)));
      session.setIdle(session.getDoneText(reason));
    } else if (final.kind === 'empty') {
      session.fail({ text: NOTHING_HEARD });
    } else if (final.result.kind === 'timeout') {
      const text =
        'Распознавание не ответило за {value0} с. Черновик оставлен в поле, аудио сохранено.';
      session.fail({ text, values: { value0: FINAL_TIMEOUT_MS / 1000 } }, { retry });
    } else if (final.draft && final.result.kind !== 'cap-reached') {
      session.fail({ text: NOT_REFINED }, { retry });
    } else {
      failWithReason(final.result);
    }
  }

  function failWithReason(result: SttFailure) {
    const { failure, ...note } = describeSttFailure(result);
    session.fail(note, { failure, retry });
  }

  const retry = {
    isLive: true,
    async run(again: AbortSignal) {
      session.showProgress(REFINING);
      const options = { signal: again, timeoutMs: FINAL_TIMEOUT_MS };
      const result = await transcribeAudio(dictation.wav(), options);
      if (again.aborted) return;
      if (result.kind === 'cap-reached') return failWithReason(result);
      if (result.kind !== 'ok') return session.fail({ text: NOT_REFINED }, { retry });
      // The user has changed the draft since then, so the text is appended instead of replacing
      // it.
      if (message.read() !== lastText) return session.insert(result.text, DONE);
      write(appendDictation(originalText, session.clean(result.text)));
      session.setIdle(DONE);
    },
  };

  const recording: ActiveRecording = {
    finish,
    hide() {
      if (dictation.closed) return;
      close();
      session.saveRecording(dictation.wav());
      const text = 'Запись на паузе: приложение ушло в фон. Черновик и аудио сохранены.';
      session.fail({ text }, { retry });
    },
    undo: () => message.write(originalText),
    retry,
  };
  const text = 'Живая диктовка: текст появляется в поле, пока вы говорите.';
  session.startRecording(recording, { isLive: true, serviceName, note: { text } });
}
