/** Why a recording ended without the user stopping it. */
export type EndReason = 'limit' | 'unplugged';

/** The longest recording that fits into one request. */
export const DICTATION_MAX_MS = 300_000;

/** Reports when the microphone is disconnected. Returns a function that stops watching. */
export function watchDisconnect(stream: MediaStream, onDisconnect: () => void): () => void {
  const tracks = stream.getTracks();
  for (const track of tracks) track.addEventListener('ended', onDisconnect);
  return () => {
    for (const track of tracks) track.removeEventListener('ended', onDisconnect);
  };
}

/**
 * Reports once when a recording reaches its limit or loses the microphone. Returns a function
 * that stops watching.
 */
export function watchMic(stream: MediaStream, onEnd: (reason: EndReason) => void): () => void {
  const end = (reason: EndReason) => {
    stop();
    onEnd(reason);
  };
  const timer = setTimeout(() => end('limit'), DICTATION_MAX_MS);
  const stopWatching = watchDisconnect(stream, () => end('unplugged'));
  function stop() {
    clearTimeout(timer);
    stopWatching();
  }
  return stop;
}
