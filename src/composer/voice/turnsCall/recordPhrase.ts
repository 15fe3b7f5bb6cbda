import { captureMic16k } from '../../speech/micCapture';
import { createTurnRecorder } from '../../speech/speechClip';
import { watchDisconnect } from '../../speech/watchRecording';
import { createMicDisconnectedError, type ListenOptions } from './listenOptions';

/**
 * Records one phrase and stops at the silence after it. Returns null if the user ends the
 * recording without speaking.
 */
export async function recordPhrase(
  { signal, phraseEndSignal, onStart }: ListenOptions,
  serviceName?: string,
): Promise<Blob | null> {
  const recorder = createTurnRecorder();
  let stopWatching = () => {};
  let finish = (_isUnplugged = false) => {};
  const ended = new Promise<boolean>((resolve) => {
    finish = (isUnplugged = false) => resolve(isUnplugged);
  });
  const capture = await captureMic16k((block) => {
    if (recorder.push(block) === 'end') finish();
  });
  const stop = () => {
    capture.stop();
    finish();
  };
  try {
    // The call may have ended while the browser asked for the microphone.
    signal.throwIfAborted();
    signal.addEventListener('abort', stop);
    phraseEndSignal.addEventListener('abort', stop);
    stopWatching = watchDisconnect(capture.stream, () => finish(true));
    onStart(serviceName);
    const isUnplugged = await ended;
    signal.throwIfAborted();
    if (recorder.clip.started) return recorder.wav();
    if (isUnplugged) throw createMicDisconnectedError();
    return null;
  } finally {
    stopWatching();
    capture.stop();
    signal.removeEventListener('abort', stop);
  }
}
