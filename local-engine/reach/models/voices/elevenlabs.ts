/*
 * Speaks through ElevenLabs and lists its voices, with the key in a header of its own on both
 * requests. The reply to a speech request goes through readSound, which refuses an empty, text or
 * JSON body.
 */
import { askService, readList } from '../askService';
import { type Access, readSound, type VoiceService } from './service';

const headers = ({ key }: Access) => ({ 'xi-api-key': key });

async function listVoices(access: Access) {
  const answer = await askService(`${access.url}/voices`, { headers: headers(access) });
  return (await readList(answer, 'voices')).map(({ voice_id: id, name }) => ({
    id: String(id),
    name: String(name ?? id),
  }));
}

export const elevenlabs: VoiceService = {
  url: 'https://api.elevenlabs.io/v1',
  key: 'tts.key',
  listVoices,
  async speak(access, { text, voice }) {
    // Without a chosen voice this costs a second request.
    const id = voice || (await listVoices(access))[0]?.id || '';
    return readSound(
      await askService(`${access.url}/text-to-speech/${encodeURIComponent(id)}`, {
        headers: headers(access),
        body: { text, model_id: 'eleven_multilingual_v2' },
      }),
    );
  },
};
