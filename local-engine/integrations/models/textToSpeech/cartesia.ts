/*
 * Lists voices and creates MP3 recordings with Cartesia. Both requests share the same headers, and
 * speaking falls back to the voice list if no voice is configured.
 */
import { getText } from '../../../base/http/input';
import { callService, readRecords } from '../callService';
import { readAudio, type VoiceService, type VoiceServiceAccess } from './voiceService';

const headers = ({ key }: VoiceServiceAccess) => ({
  authorization: `Bearer ${key}`,
  'cartesia-version': '2025-04-16',
});

async function listVoices(access: VoiceServiceAccess) {
  const answer = await callService(`${access.url}/voices?limit=100`, { headers: headers(access) });
  return (await readRecords(answer, 'data')).map(({ id, name }) => ({
    id: String(id),
    name: String(name ?? id),
  }));
}

export const cartesia: VoiceService = {
  url: 'https://api.cartesia.ai',
  key: 'tts.cartesiaKey',
  listVoices,
  async speak(access, { text, voice }) {
    // Without a configured voice, an additional request fetches the list and its first voice is
    // used.
    const id = voice || (await listVoices(access))[0]?.id;
    // Cartesia accepts languages only without a region.
    const [language] = getText(access.settings, 'cartesiaLanguage').split('-');
    // 'en-US' has become 'en' here. An empty language setting yields an empty string, so the field
    // is left out of the body.
    return readAudio(
      await callService(`${access.url}/tts/bytes`, {
        headers: headers(access),
        body: {
          model_id: getText(access.settings, 'cartesiaModel') || 'sonic-3',
          transcript: text,
          voice: { mode: 'id', id },
          ...(language && { language }),
          output_format: { container: 'mp3', sample_rate: 44_100, bit_rate: 128_000 },
        },
      }),
    );
  },
};
