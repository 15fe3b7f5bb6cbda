/*
 * Lists voices and creates MP3 recordings with Fish Audio, adding the optional synthesis settings
 * to the request.
 */
import { getText, isRecord } from '../../../base/http/input';
import { callService, readRecords } from '../callService';
import { readAudio, type VoiceService, type VoiceServiceAccess } from './voiceService';

const headers = ({ key }: VoiceServiceAccess) => ({ authorization: `Bearer ${key}` });

/** The service uses its defaults for missing settings. */
function synthesisOptions({ settings }: VoiceServiceAccess): object {
  if (!isRecord(settings.fishSynthesis)) return {};
  // Settings that are absent stay `undefined`, and `JSON.stringify` omits such properties. With
  // only a speed of 1.2, what remains is `prosody: { speed: 1.2 }`.
  const { temperature, topP, speed, mp3Bitrate } = settings.fishSynthesis;
  return { temperature, top_p: topP, prosody: { speed }, mp3_bitrate: mp3Bitrate };
}

export const fish: VoiceService = {
  url: 'https://api.fish.audio',
  key: 'tts.fishKey',
  async listVoices(access) {
    // Requests one page of up to 50 voices, sorted by their task count.
    const path = '/model?page_size=50&sort_by=task_count';
    const answer = await callService(access.url + path, { headers: headers(access) });
    return (await readRecords(answer, 'items')).map(({ _id: id, title }) => ({
      id: String(id),
      name: String(title ?? id),
    }));
  },
  async speak(access, { text, voice }) {
    // The model is sent as a header, not in the body. If it or the voice is empty, its field is
    // left out, and no voice list is requested to find a replacement.
    const model = getText(access.settings, 'fishModel');
    return readAudio(
      await callService(`${access.url}/v1/tts`, {
        headers: { ...headers(access), ...(model && { model }) },
        body: {
          text,
          format: 'mp3',
          ...(voice && { reference_id: voice }),
          ...synthesisOptions(access),
        },
      }),
    );
  },
};
