/*
 * Picks the way to hear one phrase and returns a function that gives its words, so that a failed
 * reading can be repeated without speaking again.
 */
import { EngineError } from '../../../engine/errors';
import { canCaptureMic } from '../../speech/micCapture';
import { getSttService } from '../../speech/sttStatus';
import type { Hearing, Phrase } from './hearing';
import { hearWithBrowser } from './hearWithBrowser';
import { readRecording } from './readRecording';
import { recordPhrase } from './recordPhrase';

/** Hears one phrase with the service that is connected, else with what the platform offers. */
export async function listen(hearing: Hearing): Promise<Phrase | null> {
  const { listener } = await getSttService();
  hearing.signal.throwIfAborted();
  // Only null leads to the browser; an undefined listener goes on to the recording.
  if (listener === null) {
    const text = await hearWithBrowser(hearing);
    // The words are already known here, so each call gives the same text at once.
    return text === null ? null : async () => text;
  }
  if (!canCaptureMic() || typeof AudioContext === 'undefined') {
    throw new EngineError('No microphone', 0, 'live_webrtc_unavailable');
  }
  const recording = await recordPhrase(hearing, listener);
  return recording && ((signal) => readRecording(recording, signal));
}
