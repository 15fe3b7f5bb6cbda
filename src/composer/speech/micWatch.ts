import { isLoud } from './speechClip';
import { SAMPLE_RATE } from './wav';

/** Why a recording ends although nobody has stopped it. */
export type EndReason = 'limit' | 'silence' | 'unplugged';

/** A recording of this length still fits into one request. */
export const DICTATION_MAX_MS = 300_000;
export const LONGEST_SILENCE_MS = 120_000;

export interface MicWatch {
  hear(block: Float32Array): void;
  stop(): void;
}

/** Tells once when a recording has to end by itself. */
export function watchMic(stream: MediaStream, onEnd: (reason: EndReason) => void): MicWatch {
  const tracks = stream.getTracks();
  let quietSamples = 0;
  const end = (reason: EndReason) => {
    stop();
    onEnd(reason);
  };
  const unplug = () => end('unplugged');
  const timer = setTimeout(() => end('limit'), DICTATION_MAX_MS);
  for (const track of tracks) track.addEventListener('ended', unplug);
  function stop() {
    clearTimeout(timer);
    for (const track of tracks) track.removeEventListener('ended', unplug);
    quietSamples = Number.NEGATIVE_INFINITY;
  }
  return {
    hear(block) {
      quietSamples = isLoud(block) ? 0 : quietSamples + block.length;
      if (quietSamples >= (LONGEST_SILENCE_MS / 1000) * SAMPLE_RATE) end('silence');
    },
    stop,
  };
}
