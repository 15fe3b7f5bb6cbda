import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { findListener, type Recording } from './speechServices';

/** Pages offer to try again for this one, and look at the key for all others. */
const passing = ['server_failed', 'server_unreachable'];

/** Turns a recording into text with what the user has connected. */
export async function transcribe(
  w: Workspace,
  recording: Recording,
  signal: AbortSignal,
): Promise<string> {
  const listener = await findListener(w);
  if (!listener) throw new Refusal(409, 'no_speech_service', 'No speech service is connected.');
  const { hearLanguage } = readGroup(w, 'tts');
  const language = recording.language ?? (String(hearLanguage ?? '') || undefined);
  try {
    return await listener.hear({ ...recording, language }, signal);
  } catch (error) {
    // Nobody waits for the text any more.
    if (signal.aborted) throw new Refusal(499, 'broken_off', 'The request was broken off.');
    if (!(error instanceof Refusal)) throw error;
    const { code, message } = error;
    if (passing.includes(code)) throw new Refusal(503, code, message);
    if (code === 'key_refused') throw new Refusal(403, code, message);
    throw error;
  }
}
