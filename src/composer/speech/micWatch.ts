/** Why a recording ends although nobody has stopped it. */
export type EndReason = 'limit' | 'unplugged';

/** A recording of this length still fits into one request. */
export const DICTATION_MAX_MS = 300_000;

/** Tells when the microphone is gone. Gives the way to end the watch. */
export function watchPlug(stream: MediaStream, onGone: () => void): () => void {
  const tracks = stream.getTracks();
  for (const track of tracks) track.addEventListener('ended', onGone);
  return () => {
    for (const track of tracks) track.removeEventListener('ended', onGone);
  };
}

/** Tells once when a recording has to end by itself. Gives the way to end the watch. */
export function watchMic(stream: MediaStream, onEnd: (reason: EndReason) => void): () => void {
  const end = (reason: EndReason) => {
    stop();
    onEnd(reason);
  };
  const timer = setTimeout(() => end('limit'), DICTATION_MAX_MS);
  const unwatch = watchPlug(stream, () => end('unplugged'));
  function stop() {
    clearTimeout(timer);
    unwatch();
  }
  return stop;
}
