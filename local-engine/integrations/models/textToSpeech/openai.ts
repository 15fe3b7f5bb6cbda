/*
 * Offers two voice services that use the same HTTP interface: a hosted one with a fixed address
 * and a fixed voice list, and one at an address that the user enters. Both post the text to
 * `/audio/speech` and hand the response to `readAudio`, which throws if it holds no sound. The
 * second one sends its requests through `access.fetch`, so the caller decides how they reach the
 * network.
 */
import { DEFAULT_OPENAI_VOICE, OPENAI_VOICES } from '../../../../src/engine/openAiVoices';
import { ApiError } from '../../../base/http/apiError';
import { getText, isRecord } from '../../../base/http/input';
import { callService } from '../callService';
import { readAudio, toVoices, type VoiceService, type VoiceServiceAccess } from './voiceService';

const authHeaders = ({ key }: VoiceServiceAccess): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

export const openai: VoiceService = {
  url: 'https://api.openai.com/v1',
  key: 'openai.key',
  listVoices: async () => toVoices(...OPENAI_VOICES),
  speak: async (access, { text, voice }) =>
    readAudio(
      await callService(`${access.url}/audio/speech`, {
        headers: authHeaders(access),
        body: { model: 'gpt-4o-mini-tts', input: text, voice: voice || DEFAULT_OPENAI_VOICE },
      }),
    ),
};

/** Users often enter only the origin of their server. */
const baseUrlOf = ({ url }: VoiceServiceAccess): string => {
  // Without its trailing slashes, a path of `/` or none becomes `/v1`, while `/api/` becomes
  // `/api`.
  const base = url.replace(/\/+$/, '');
  return new URL(base).pathname === '/' ? `${base}/v1` : base;
};

/** A speech server that the user runs, such as Chatterbox, with an OpenAI-compatible API. */
export const chatterbox: VoiceService = {
  /** Only some of these servers list their voices. */
  async listVoices(access) {
    try {
      const answer = await callService(`${baseUrlOf(access)}/audio/voices`, {
        timeoutMs: 5000,
        fetch: access.fetch,
      });
      // A body that is not JSON counts as an empty list, not as a failure.
      const body: unknown = await answer.json().catch(() => null);
      const list: unknown[] = isRecord(body) && Array.isArray(body.voices) ? body.voices : [];
      return list.flatMap((one) => {
        // An entry may be a plain string or an object. `{ name: 'calm' }` has no ID, so `calm`
        // serves as both.
        const id = isRecord(one) ? (one.id ?? one.name) : one;
        if (typeof id !== 'string') return [];
        return [{ id, name: isRecord(one) && typeof one.name === 'string' ? one.name : id }];
      });
    } catch (error) {
      if (error instanceof ApiError && error.code === 'service_refused') return [];
      throw error;
    }
  },
  async speak(access, { text, voice }) {
    const model = getText(access.settings, 'model') || 'chatterbox';
    // An empty voice is left out of the body, so the server chooses.
    const body = { model, input: text, ...(voice && { voice }) };
    return readAudio(
      await callService(`${baseUrlOf(access)}/audio/speech`, { body, fetch: access.fetch }),
    );
  },
};
