/*
 * Lists voices and creates recordings with ElevenLabs, using one key header for both. If no voice
 * is configured, speaking first requests the list.
 */
import { callService, readRecords } from '../callService';
import { readAudio, type VoiceService, type VoiceServiceAccess } from './voiceService';

const headers = ({ key }: VoiceServiceAccess) => ({ 'xi-api-key': key });

async function listVoices(access: VoiceServiceAccess) {
  const answer = await callService(`${access.url}/voices`, { headers: headers(access) });
  return (await readRecords(answer, 'voices')).map(({ voice_id: id, name }) => ({
    id: String(id),
    name: String(name ?? id),
  }));
}

export const elevenlabs: VoiceService = {
  url: 'https://api.elevenlabs.io/v1',
  key: 'tts.key',
  listVoices,
  async speak(access, { text, voice }) {
    // The last fallback keeps `id` a string: `encodeURIComponent` would turn `undefined` into the
    // text 'undefined' in the path.
    const id = voice || (await listVoices(access))[0]?.id || '';
    return readAudio(
      await callService(`${access.url}/text-to-speech/${encodeURIComponent(id)}`, {
        headers: headers(access),
        body: { text, model_id: 'eleven_multilingual_v2' },
      }),
    );
  },
};
