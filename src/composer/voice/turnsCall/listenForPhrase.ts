import { EngineError } from '../../../engine/errors';
import { canCaptureMic } from '../../speech/micCapture';
import { getSttService } from '../../speech/sttService';
import type { ListenOptions, Phrase } from './listenOptions';
import { listenWithBrowser } from './listenWithBrowser';
import { recordPhrase } from './recordPhrase';
import { transcribePhrase } from './transcribePhrase';

/** Records one phrase. Without a speech service, the browser recognises it. */
export async function listenForPhrase(options: ListenOptions): Promise<Phrase | null> {
  const { serviceName } = await getSttService();
  options.signal.throwIfAborted();
  if (serviceName === null) {
    const text = await listenWithBrowser(options);
    return text === null ? null : { transcribe: async () => text };
  }
  if (!canCaptureMic() || typeof AudioContext === 'undefined') {
    throw new EngineError('No microphone', 0, 'live_webrtc_unavailable');
  }
  const recording = await recordPhrase(options, serviceName);
  return recording && { recording, transcribe: (signal) => transcribePhrase(recording, signal) };
}
