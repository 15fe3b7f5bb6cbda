/*
 * Turns a recording into text with the service that `findSpeechToTextService` picks, and maps
 * failures to the status codes that the client acts on. The cap check applies only to billed
 * services and comes before any audio is sent.
 */
import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { requireSpeechWithinCaps } from '../models/spendCaps';
import { findSpeechToTextService, type Recording } from './speechToTextServices';

/**
 * After these errors the client offers to try again. After all others it suggests checking the
 * key.
 */
const temporaryErrors = ['server_failed', 'server_unreachable'];

export async function transcribe(
  w: Workspace,
  recording: Recording,
  signal: AbortSignal,
): Promise<string> {
  const service = await findSpeechToTextService(w);
  if (!service) throw new ApiError(409, 'no_speech_service', 'No speech service is connected.');
  if (service.isBilled) requireSpeechWithinCaps(w);
  const { hearLanguage } = readConfigGroup(w, 'tts');
  // The recording's own language wins over the setting. A missing or empty setting becomes
  // undefined, which leaves detection to the service.
  const language = recording.language ?? (String(hearLanguage ?? '') || undefined);
  try {
    return await service.transcribe({ ...recording, language }, signal);
  } catch (error) {
    // The client has already cancelled the request.
    if (signal.aborted) throw new ApiError(499, 'broken_off', 'The request was broken off.');
    // Errors other than `ApiError` pass through unchanged.
    if (!(error instanceof ApiError)) throw error;
    const { code, message } = error;
    if (temporaryErrors.includes(code)) throw new ApiError(503, code, message);
    if (code === 'key_refused') throw new ApiError(403, code, message);
    throw error;
  }
}
