import { captureMic16k } from '../../speech/micCapture';
import { watchPlug } from '../../speech/micWatch';
import { createTurnRecorder } from '../../speech/speechClip';
import { type Hearing, unplugged } from './hearing';

/** Records up to the pause after a phrase; null when the user ends it without a word. */
export async function recordPhrase(
  { signal, enough, onOpen }: Hearing,
  listener?: string,
): Promise<Blob | null> {
  const recorder = createTurnRecorder();
  let unwatch = () => {};
  let end = (_isUnplugged = false) => {};
  const ended = new Promise<boolean>((resolve) => {
    end = (isUnplugged = false) => resolve(isUnplugged);
  });
  const capture = await captureMic16k((block) => {
    if (recorder.push(block) === 'end') end();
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
    unwatch = watchPlug(capture.stream, () => end(true));
    onOpen(listener);
    const isUnplugged = await ended;
    signal.throwIfAborted();
    if (recorder.clip.started) return recorder.wav();
    if (isUnplugged) throw unplugged();
    return null;
  } finally {
    unwatch();
    capture.stop();
    signal.removeEventListener('abort', stop);
  }
}
