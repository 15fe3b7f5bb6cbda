/*
 * Dictates into a message while the user is still speaking. Microphone blocks go into a
 * SlidingDictation, a timer makes it produce drafts, and each draft is written after the text the
 * message held at the start. The run ends in one of two ways: finish waits for a final text that
 * replaces the draft, while close cancels after an edit, a sending, an abort or hiding. Both share
 * the dictation object, whose audio a later retry sends again as a whole.
 */
import { type Desk, DONE, NOTHING_HEARD, type Run } from './desk';
import { explainFailure } from './explainFailure';
import { captureMic16k, getMicStream, stopStream } from './micCapture';
import { type EndReason, watchMic } from './micWatch';
import { appendDictation, FINAL_TIMEOUT_MS, SlidingDictation } from './slidingDictation';
import { transcribeAudio } from './sttClient';
import type { Listener } from './sttStatus';
import { transcribeRecording } from './transcribeRecording';

const TICK_MS = 2500;
const REFINING = 'Уточняем весь текст…';
const NOT_REFINED = 'Не удалось уточнить текст. Черновик оставлен в поле, аудио сохранено.';

/** Writes into the message while the user speaks, and at the end once more with all that was said. */
export async function startLive(
  desk: Desk,
  attempt: AbortSignal,
  listener: Listener,
): Promise<void> {
  const { message } = desk;
  // The callback reads base, which is set only after the microphone has started. The timer that
  // calls tick is created later still.
  const dictation = new SlidingDictation((draft) => write(appendDictation(base, draft)));
  const capture = await captureMic16k(
    (block) => dictation.push(block),
    async () => {
      const { stream } = await getMicStream();
      // The abort can come while the browser asks for permission. The new stream has no other
      // owner yet, so it is stopped before the throw.
      if (attempt.aborted) stopStream(stream);
      attempt.throwIfAborted();
      return stream;
    },
  );
  // Until now the user may have gone on writing.
  const base = message.read();
  let written = base;
  function write(text: string) {
    // Set before the message changes, so that a subscriber called during the write finds both
    // texts equal and does not take it for an edit.
    written = text;
    message.write(text);
  }
  const unwatch = watchMic(capture.stream, finish);
  const timer = setInterval(() => void dictation.tick(), TICK_MS);
  const lastSent = message.lastSent();
  const unfollow = message.subscribe(() => {
    if (message.read() === written) return;
    close();
    const isSent = message.lastSent() !== lastSent;
    const rest = isSent && dictation.unheard();
    // Words that did not stand in the message yet begin the next one.
    if (rest) {
      // They stand in no message yet: there is nothing to take back.
      desk.run = null;
      void transcribeRecording(desk, attempt, rest);
    } else desk.rest(isSent ? undefined : 'Диктовка остановлена: текст изменён вручную.');
  });
  attempt.addEventListener('abort', close);

  // Can run twice: finish calls it, and close calls it again if the user edits the message while
  // the final text is awaited.
  function release() {
    clearInterval(timer);
    unwatch();
    capture.stop();
  }
  function close() {
    release();
    unfollow();
    dictation.cancel();
  }

  async function finish(reason?: EndReason) {
    if (dictation.closed) return;
    release();
    desk.work(REFINING);
    // The message is still followed during this wait, so an edit or a sending can cancel the
    // dictation before the final text overwrites it.
    const final = await dictation.finalize();
    if (final.kind === 'cancelled') return;
    unfollow();
    desk.keep(dictation.wav());
    // Its person has signed out meanwhile.
    if (attempt.aborted) return;
    if (final.kind === 'ok') {
      // Joined to base and not to the current text, so the final version replaces the draft
      // instead of following it.
      write(appendDictation(base, desk.clean(final.text)));
      desk.rest(desk.finished(reason));
    } else if (final.kind === 'empty') {
      desk.fail({ text: NOTHING_HEARD });
    } else if (final.result.kind === 'timeout') {
      const text =
        'Распознавание не ответило за {value0} с. Черновик оставлен в поле, аудио сохранено.';
      desk.fail({ text, values: { value0: FINAL_TIMEOUT_MS / 1000 } }, { retry });
    } else if (final.draft) {
      desk.fail({ text: NOT_REFINED }, { retry });
    } else {
      const { failure, ...note } = explainFailure(final.result);
      desk.fail(note, { failure, retry });
    }
  }

  const retry = {
    isLive: true,
    async run(again: AbortSignal) {
      desk.work(REFINING);
      const options = { signal: again, timeoutMs: FINAL_TIMEOUT_MS };
      const result = await transcribeAudio(dictation.wav(), options);
      if (again.aborted) return;
      if (result.kind !== 'ok') return desk.fail({ text: NOT_REFINED }, { retry });
      // Written by hand since then: nothing of that may be lost.
      if (message.read() !== written) return desk.insert(result.text, DONE);
      write(appendDictation(base, desk.clean(result.text)));
      desk.rest(DONE);
    },
  };

  const run: Run = {
    finish,
    hide() {
      if (dictation.closed) return;
      close();
      desk.keep(dictation.wav());
      const text = 'Запись на паузе: приложение ушло в фон. Черновик и аудио сохранены.';
      desk.fail({ text }, { retry });
    },
    // Does not go through write, so written keeps the dictated text. A retry after that sees a
    // difference and inserts its result.
    undo: () => message.write(base),
    retry,
  };
  const text = 'Живая диктовка: текст появляется в поле, пока вы говорите.';
  desk.listen(run, { isLive: true, listener, note: { text } });
}
