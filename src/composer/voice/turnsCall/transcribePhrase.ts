/*
 * Turns a recording into text with the speech service, tries the desktop app if there is no such
 * service, and converts the remaining failures to errors with a text for the user.
 */
import { CAP_REACHED } from '../../../models/voice/speechErrorText';
import { transcribeInDesktopApp } from '../../speech/desktopDictation';
import { type SttResult, transcribeAudio } from '../../speech/sttClient';
import { CallError, createNoSpeechServiceError } from './CallError';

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
export async function transcribePhrase(recording: Blob, signal: AbortSignal): Promise<string> {
  const result = await transcribeAudio(recording, { signal, timeoutMs: TIMEOUT_MS });
  signal.throwIfAborted();
  if (result.kind === 'ok') return result.text;
  // Silence is a normal result, not an error, so the caller must expect an empty text.
  if (result.kind === 'empty') return '';
  const hasNoService = result.kind === 'missing-route' || result.kind === 'not-configured';
  const text = hasNoService && (await transcribeInDesktopApp(recording, 'auto'));
  if (text) return text;
  // When the desktop app gave no text either, the error still describes the service's result, for
  // example a missing route.
  throw createError(result);
}
