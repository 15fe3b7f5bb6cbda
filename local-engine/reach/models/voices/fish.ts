/*
 * Speaks through Fish Audio and lists up to 50 of its voices, sorted by task count. A speech
 * request is put together from the chosen voice, the model setting and the optional synthesis
 * settings.
 */
import { isRecord, textIn } from '../../../base/http/input';
import { askService, readList } from '../askService';
import { type Access, readSound, type VoiceService } from './service';

const headers = ({ key }: Access) => ({ authorization: `Bearer ${key}` });

/** How the voice is to be made; a setting that is missing is left to the service. */
function synthesis({ settings }: Access): object {
  // Anything but a record adds no fields to the request.
  if (!isRecord(settings.fishSynthesis)) return {};
  const { temperature, topP, speed, mp3Bitrate } = settings.fishSynthesis;
  return { temperature, top_p: topP, prosody: { speed }, mp3_bitrate: mp3Bitrate };
}

export const fish: VoiceService = {
  url: 'https://api.fish.audio',
  key: 'tts.fishKey',
  async listVoices(access) {
    const path = '/model?page_size=50&sort_by=task_count';
    const answer = await askService(access.url + path, { headers: headers(access) });
    return (await readList(answer, 'items')).map(({ _id: id, title }) => ({
      id: String(id),
      name: String(title ?? id),
    }));
  },
  async speak(access, { text, voice }) {
    const model = textIn(access.settings, 'fishModel');
    // The model travels as a header, not in the body. With no voice, reference_id is left out, so
    // unlike a service that needs an id this one never asks for the list first.
    return readSound(
      await askService(`${access.url}/v1/tts`, {
        headers: { ...headers(access), ...(model && { model }) },
        body: {
          text,
          format: 'mp3',
          ...(voice && { reference_id: voice }),
          ...synthesis(access),
        },
      }),
    );
  },
};
