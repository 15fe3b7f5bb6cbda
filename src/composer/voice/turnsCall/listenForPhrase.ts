/*
 * Obtains one spoken phrase, by a way that depends on whether a speech service is known. Without
 * one, the browser recognises the words while the user speaks, and the phrase merely hands back
 * the finished text. With one, the microphone is recorded first, and recognition runs only when
 * the caller calls transcribe, so it can be repeated on the same recording after an error.
 */
import { EngineError } from '../../../engine/errors';
import { CAP_REACHED } from '../../../models/voice/speechErrorText';
import { transcribeInDesktopApp } from '../../speech/desktopDictation';
import { canCaptureMic } from '../../speech/micCapture';
import { type SttResult, transcribeAudio } from '../../speech/sttClient';
import { getSttService } from '../../speech/sttService';
import { CallError, createNoSpeechServiceError } from './CallError';
import type { ListenOptions, Phrase } from './listenOptions';
import { listenWithBrowser } from './listenWithBrowser';
import { recordPhrase } from './recordPhrase';

/**
 * The timeout message in createError states this limit as 25 seconds, so both must change
 * together.
 */
const TIMEOUT_MS = 25_000;

function createError({ kind }: SttResult): CallError {
  switch (kind) {
    case 'timeout':
      return new CallError('Распознавание не ответило за 25 с.');
    case 'missing-route':
      return new CallError('Распознавание речи недоступно на этом сервере.');
    case 'cap-reached':
      return new CallError(CAP_REACHED);
    case 'not-configured':
      return createNoSpeechServiceError();
    default:
      return new CallError('Не удалось распознать речь.');
  }
}

/** Returns the text of a recording, or an empty text if it contains no speech. */
async function transcribePhrase(recording: Blob, signal: AbortSignal): Promise<string> {
  const result = await transcribeAudio(recording, { signal, timeoutMs: TIMEOUT_MS });
  // An abort during the request throws the signal's reason here, so the end of a call is not
  // reported as a recognition failure.
  signal.throwIfAborted();
  if (result.kind === 'ok') return result.text;
  if (result.kind === 'empty') return '';
  const hasNoService = result.kind === 'missing-route' || result.kind === 'not-configured';
  // After a timeout or a reached cap this is false without asking the desktop app, and the error
  // below is thrown. An empty text from the app leads to the same error.
  const text = hasNoService && (await transcribeInDesktopApp(recording, 'auto'));
  if (text) return text;
  throw createError(result);
}

/** Records one phrase. Without a speech service, the browser recognises it. */
export async function listenForPhrase(options: ListenOptions): Promise<Phrase | null> {
  const { serviceName } = await getSttService();
  // The call may have ended during the lookup. Throwing here keeps the microphone from being
  // opened for it.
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
