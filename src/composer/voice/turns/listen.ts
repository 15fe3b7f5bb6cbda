import { EngineError } from '../../../engine/errors';
import { browserSpeechRecognition } from '../../speech/browserSpeech';
import { canCaptureMic } from '../../speech/micCapture';
import { getSttService } from '../../speech/sttStatus';
import { hasDesktopDictation } from '../../speech/transcribeRecording';
import { CallProblem } from './CallProblem';
import type { Hearing, Phrase } from './hearing';
import { hearWithBrowser } from './hearWithBrowser';
import { readRecording } from './readRecording';
import { recordPhrase } from './recordPhrase';

/** Hears one phrase with the service that is connected, else with what the platform offers. */
export async function listen(hearing: Hearing): Promise<Phrase | null> {
  const { listener } = await getSttService();
  hearing.signal.throwIfAborted();
  if (listener === null && !hasDesktopDictation()) {
    const Recogniser = browserSpeechRecognition();
    if (!Recogniser) {
      throw new CallProblem('Распознавать речь пока некому. Подключите сервис речи.', true);
    }
    const text = await hearWithBrowser(Recogniser, hearing);
    return text === null ? null : async () => text;
  }
  if (!canCaptureMic() || typeof AudioContext === 'undefined') {
    throw new EngineError('No microphone', 0, 'live_webrtc_unavailable');
  }
  const name = listener === null ? 'Tolva.app' : listener;
  const recording = await recordPhrase(hearing, name);
  return recording && ((signal) => readRecording(recording, signal));
}
