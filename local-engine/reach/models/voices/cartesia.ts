/*
 * Turns text into MP3 through Cartesia's HTTP API and lists the voices of the account's key. Both
 * requests share one set of headers, which pins the API version. Speaking needs a voice id, so
 * without a chosen voice it asks for the list first.
 */
import { textIn } from '../../../base/http/input';
import { askService, readList } from '../askService';
import { type Access, readSound, type VoiceService } from './service';

const headers = ({ key }: Access) => ({
  authorization: `Bearer ${key}`,
  'cartesia-version': '2025-04-16',
});

async function listVoices(access: Access) {
  const answer = await askService(`${access.url}/voices?limit=100`, { headers: headers(access) });
  return (await readList(answer, 'data')).map(({ id, name }) => ({
    id: String(id),
    name: String(name ?? id),
  }));
}

export const cartesia: VoiceService = {
  url: 'https://api.cartesia.ai',
  key: 'tts.cartesiaKey',
  listVoices,
  async speak(access, { text, voice }) {
    const id = voice || (await listVoices(access))[0]?.id;
    // The service knows languages without their region.
    const [language] = textIn(access.settings, 'cartesiaLanguage').split('-');
    // A language setting of "pt-BR" goes out as "pt"; an empty one stays empty, and the spread
    // then adds no language field at all.
    return readSound(
      await askService(`${access.url}/tts/bytes`, {
        headers: headers(access),
        body: {
          model_id: textIn(access.settings, 'cartesiaModel') || 'sonic-3',
          transcript: text,
          voice: { mode: 'id', id },
          ...(language && { language }),
          output_format: { container: 'mp3', sample_rate: 44_100, bit_rate: 128_000 },
        },
      }),
    );
  },
};
