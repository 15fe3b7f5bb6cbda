import { captureMic16k } from '../../speech/micCapture';
import { type EndReason, type MicWatch, watchMic } from '../../speech/micWatch';
import { createTurnRecorder } from '../../speech/speechClip';
import { type Hearing, nothingSaid } from './hearing';

/** Records up to the pause after a phrase; null when the user ends it without a word. */
export async function recordPhrase(
  { signal, enough, onOpen }: Hearing,
  listener?: string,
): Promise<Blob | null> {
  const recorder = createTurnRecorder();
  let watch: MicWatch | undefined;
  let end = (_reason?: EndReason) => {};
  const ended = new Promise<EndReason | undefined>((resolve) => {
    end = resolve;
  });
  const capture = await captureMic16k((block) => {
    if (recorder.push(block) === 'end') end();
    watch?.hear(block);
  });
  const stop = () => {
    capture.stop();
    end();
  };
  try {
    // The call may be over by the time the user has allowed the microphone.
    signal.throwIfAborted();
    signal.addEventListener('abort', stop);
    enough.addEventListener('abort', stop);
    watch = watchMic(capture.stream, end);
    onOpen(listener);
    const reason = await ended;
    signal.throwIfAborted();
    if (recorder.clip.started) return recorder.wav();
    if (reason) throw nothingSaid(reason);
    return null;
  } finally {
    watch?.stop();
    capture.stop();
    signal.removeEventListener('abort', stop);
  }
}
