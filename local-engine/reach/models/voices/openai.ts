/*
 * Two voice services that share one request form: OpenAI itself, with a fixed list of voices, and
 * a server at an address the user sets. The second sends no key, goes through the fetch that
 * access brings, and asks the server for its voices.
 */
import { isRecord, textIn } from '../../../base/http/input';
import { Refusal } from '../../../base/http/refusal';
import { askService } from '../askService';
import { type Access, named, readSound, type VoiceService } from './service';

const keyHeader = ({ key }: Access): Record<string, string> =>
  key ? { authorization: `Bearer ${key}` } : {};

export const openai: VoiceService = {
  url: 'https://api.openai.com/v1',
  key: 'openai.key',
  listVoices: async () =>
    named('marin', 'cedar', 'alloy', 'ash', 'ballad', 'coral', 'echo', 'sage', 'shimmer', 'verse'),
  speak: async (access, { text, voice }) =>
    readSound(
      await askService(`${access.url}/audio/speech`, {
        headers: keyHeader(access),
        body: { model: 'gpt-4o-mini-tts', input: text, voice: voice || 'marin' },
      }),
    ),
};

/** Many know their server by its origin alone. */
const baseOf = ({ url }: Access): string => {
  const base = url.replace(/\/+$/, '');
  return new URL(base).pathname === '/' ? `${base}/v1` : base;
};

/** A speech server of the user's own that takes the same requests. */
export const chatterbox: VoiceService = {
  /** Only some of these servers tell their voices. */
  async listVoices(access) {
    try {
      const answer = await askService(`${baseOf(access)}/audio/voices`, {
        within: 5000,
        fetch: access.fetch,
      });
      // A reply that is not JSON counts as an empty list.
      const body: unknown = await answer.json().catch(() => null);
      const list: unknown[] = isRecord(body) && Array.isArray(body.voices) ? body.voices : [];
      return list.flatMap((one) => {
        // An entry may be a plain string or a record: "anna" gives id and name "anna", { id: "a1",
        // name: "Anna" } keeps both, and one without a string id is dropped.
        const id = isRecord(one) ? (one.id ?? one.name) : one;
        if (typeof id !== 'string') return [];
        return [{ id, name: isRecord(one) && typeof one.name === 'string' ? one.name : id }];
      });
    } catch (error) {
      // Only a refusal by the server itself means that it has no list; other failures reach the
      // caller.
      if (error instanceof Refusal && error.code === 'service_refused') return [];
      throw error;
    }
  },
  async speak(access, { text, voice }) {
    const model = textIn(access.settings, 'model') || 'chatterbox';
    const body = { model, input: text, ...(voice && { voice }) };
    return readSound(
      await askService(`${baseOf(access)}/audio/speech`, { body, fetch: access.fetch }),
    );
  },
};
