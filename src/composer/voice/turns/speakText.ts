import type { RequestCore } from '../../../engine/client/requestCore';
import { ttsSpeak656 } from '../../../engine/endpoints/media';
import type { EngineConfig } from '../../../engine/records/providerTypes';
import { playExclusive } from '../../../models/voice/audioSlot';
import { raceTimeout } from '../../speech/sttClient';
import { speakWithBrowser } from './speakWithBrowser';

/** A voice that is slower than this would answer into the next phrase. */
const VOICE_WITHIN_MS = 20_000;

export type Voice = 'tts' | 'browser' | 'none';

const hasVoice = (config: EngineConfig | null): boolean =>
  config !== null && (config.tts.ready || config.tts.configured);

async function play(sound: Blob, rate: number, signal: AbortSignal): Promise<void> {
  const address = URL.createObjectURL(sound);
  const audio = new Audio(address);
  audio.playbackRate = rate;
  const stop = () => audio.pause();
  signal.addEventListener('abort', stop);
  // Other sounds of the page take its place with a pause too.
  const ended = new Promise<void>((resolve) => {
    for (const end of ['ended', 'pause', 'error']) audio.addEventListener(end, () => resolve());
  });
  try {
    if ((await playExclusive(audio)) === 'playing') await ended;
  } finally {
    signal.removeEventListener('abort', stop);
    URL.revokeObjectURL(address);
  }
}

interface Speech {
  api: RequestCore;
  config: EngineConfig | null;
  rate: number;
  signal: AbortSignal;
  /** Who speaks. It changes when the voice service fails; "none" when nobody can. */
  onVoice: (voice: Voice) => void;
}

/** Reads a text aloud until its end, or until the signal. */
export async function speakText(
  text: string,
  { api, config, rate, signal, onVoice }: Speech,
): Promise<void> {
  if (!text) return;
  if (hasVoice(config)) {
    onVoice('tts');
    const loading = ttsSpeak656(api, { text }).catch(() => null);
    const sound = await raceTimeout(loading, VOICE_WITHIN_MS);
    if (signal.aborted) return;
    if (sound && sound !== 'timeout') return play(sound, rate, signal);
  }
  const onStart = () => onVoice('browser');
  if (!(await speakWithBrowser(text, { rate, signal, onStart }))) onVoice('none');
}
