/*
 * Finds the voice service named in the `tts` settings and asks it for its voices or for the sound
 * of a text. Both ways first gather service, address and key in `needService`, which throws a
 * Refusal when one is lacking, then wait for `needReachableIn` before the service itself is
 * called.
 */
import { textIn } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { fetchFor, needReachableIn } from '../neighbours';
import { openKey } from '../settings/config';
import type { Access, Sound, Voice, VoiceService } from './voices/service';
import { findVoiceService } from './voices/services';
import { toSpokenText } from './voices/spokenText';

function needService(w: Workspace): { service: VoiceService; access: Access; voice: string } {
  const settings = readGroup(w, 'tts');
  const service = findVoiceService(textIn(settings, 'provider'));
  if (!service) throw new Refusal(400, 'no_voice', 'Choose another voice service.');
  // An empty key means that the service needs none, so only undefined is refused below.
  const key = service.key ? openKey(w, service.key) : '';
  // `makersUrl` takes the place of a fixed address only. A service without one uses `baseUrl` from
  // the settings, even while `makersUrl` is set.
  const own = service.url && (w.settings.makersUrl ?? service.url);
  const url = own ?? textIn(settings, 'baseUrl');
  if (key === undefined) throw new Refusal(400, 'no_voice_key', 'This voice service needs a key.');
  return {
    service,
    access: { url, key, settings, fetch: fetchFor(w) },
    voice: textIn(settings, 'voice'),
  };
}

export async function listVoices(w: Workspace): Promise<Voice[]> {
  const { service, access } = needService(w);
  await needReachableIn(w, access);
  return service.listVoices(access);
}

/** Says a text with the voice that is set. */
export async function speak(w: Workspace, text: string): Promise<Sound> {
  const { service, access, voice } = needService(w);
  // What is left to say can be empty though the text was not, so the check comes after the
  // conversion.
  const spoken = toSpokenText(text);
  if (!spoken) throw new Refusal(400, 'nothing_to_say', 'There is nothing to say in this text.');
  await needReachableIn(w, access);
  return service.speak(access, { text: spoken, voice });
}
