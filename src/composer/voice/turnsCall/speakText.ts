import type { RequestCore } from '../../../engine/client/requestCore';
import { ttsSpeak656 } from '../../../engine/endpoints/media';
import type { EngineConfig } from '../../../engine/records/providerTypes';
import { playExclusive } from '../../../models/voice/exclusiveAudio';
import { raceTimeout } from '../../speech/sttClient';
import { speakWithBrowser } from './speakWithBrowser';

/** A slower voice would start while the user is already speaking the next phrase. */
const TTS_TIMEOUT_MS = 20_000;

export type Voice = 'tts' | 'browser' | 'none';

const hasTtsService = (config: EngineConfig | null): boolean =>
  config !== null && (config.tts.ready || config.tts.configured);

async function play(audioBlob: Blob, rate: number, signal: AbortSignal): Promise<void> {
  const url = URL.createObjectURL(audioBlob);
  const audio = new Audio(url);
  audio.playbackRate = rate;
  const stop = () => audio.pause();
  signal.addEventListener('abort', stop);
  // The audio also ends with "pause", because the browser pauses it when another sound of the
  // page starts.
  const ended = new Promise<void>((resolve) => {
    for (const end of ['ended', 'pause', 'error']) audio.addEventListener(end, () => resolve());
  });
  try {
    if ((await playExclusive(audio)) === 'playing') await ended;
  } finally {
    signal.removeEventListener('abort', stop);
    URL.revokeObjectURL(url);
  }
}

interface SpeakOptions {
  api: RequestCore;
  config: EngineConfig | null;
  rate: number;
  signal: AbortSignal;
  /**
   * Called when a voice starts: the voice service, the browser if the service fails, or "none" if
   * neither works.
   */
  onVoice: (voice: Voice) => void;
}

/** Reads a text aloud. Resolves at its end or when the signal is aborted. */
export async function speakText(
  text: string,
  { api, config, rate, signal, onVoice }: SpeakOptions,
): Promise<void> {
  if (!text) return;
  if (hasTtsService(config)) {
    onVoice('tts');
    const request = ttsSpeak656(api, { text }).catch(() => null);
    const sound = await raceTimeout(request, TTS_TIMEOUT_MS);
    if (signal.aborted) return;
    if (sound && sound !== 'timeout') return play(sound, rate, signal);
  }
  const onStart = () => onVoice('browser');
  if (!(await speakWithBrowser(text, { rate, signal, onStart }))) onVoice('none');
}
