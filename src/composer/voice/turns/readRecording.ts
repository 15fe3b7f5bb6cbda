/*
 * Turns a recording into text through the speech service, and falls back to the desktop app only
 * when the service has no route or is not configured. Other failures are thrown as problems with a
 * text for the user.
 */
import { askDesktopApp } from '../../speech/desktopDictation';
import { type SttResult, transcribeAudio } from '../../speech/sttClient';
import { CallProblem, nobodyListens } from './CallProblem';

/**
 * The timeout message below names 25 s in fixed text, so both must change together.
 */
const TIMEOUT_MS = 25_000;

function problemOf({ kind }: SttResult): CallProblem {
  switch (kind) {
    case 'timeout':
      return new CallProblem('Распознавание не ответило за 25 с.');
    case 'missing-route':
      return new CallProblem('Распознавание речи недоступно на этом сервере.');
    case 'not-configured':
      return nobodyListens();
    default:
      return new CallProblem('Не удалось распознать речь.');
  }
}

/** The words of a recording, none when there are none in it. */
export async function readRecording(recording: Blob, signal: AbortSignal): Promise<string> {
  const result = await transcribeAudio(recording, { signal, timeoutMs: TIMEOUT_MS });
  signal.throwIfAborted();
  if (result.kind === 'ok') return result.text;
  // Silence is a result and no failure: the empty string keeps the caller from offering a retry.
  if (result.kind === 'empty') return '';
  const isUnserved = result.kind === 'missing-route' || result.kind === 'not-configured';
  const text = isUnserved && (await askDesktopApp(recording, 'auto'));
  if (text) return text;
  throw problemOf(result);
}
