/*
 * Finds the configured voice service of a workspace and uses it to list voices or to speak a text.
 * Both tasks first gather the service, its URL, key and settings, then await the access check for
 * that URL, and only then call the service. Configuration problems are reported as errors with
 * status 400.
 */
import { ApiError } from '../../base/http/apiError';
import { getText } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { fetchFor, requireUrlAccess } from '../networkAccess';
import { readApiKey } from '../settings/config';
import { toSpokenText } from './textToSpeech/spokenText';
import type {
  AudioFile,
  Voice,
  VoiceService,
  VoiceServiceAccess,
} from './textToSpeech/voiceService';
import { findVoiceService } from './textToSpeech/voiceServices';

function requireVoiceService(w: Workspace): {
  service: VoiceService;
  access: VoiceServiceAccess;
  voice: string;
} {
  const settings = readConfigGroup(w, 'tts');
  const service = findVoiceService(getText(settings, 'provider'));
  if (!service) throw new ApiError(400, 'no_voice', 'Choose another voice service.');
  // A service that names no key setting gets an empty key, so `undefined` below can only mean that
  // a required key is missing.
  const key = service.key ? readApiKey(w, service.key) : '';
  // The test URL replaces only a fixed URL. A service without one uses the `baseUrl` setting.
  const fixedUrl = service.url && (w.settings.testProviderUrl ?? service.url);
  const url = fixedUrl ?? getText(settings, 'baseUrl');
  if (key === undefined) throw new ApiError(400, 'no_voice_key', 'This voice service needs a key.');
  return {
    service,
    access: { url, key, settings, fetch: fetchFor(w) },
    voice: getText(settings, 'voice'),
  };
}

export const isSpeechBilled = (w: Workspace): boolean => requireVoiceService(w).access.key !== '';

export async function listVoices(w: Workspace): Promise<Voice[]> {
  const { service, access } = requireVoiceService(w);
  await requireUrlAccess(w, access);
  return service.listVoices(access);
}

/** Returns a recording of the text, spoken with the configured voice. */
export async function synthesizeSpeech(w: Workspace, text: string): Promise<AudioFile> {
  const { service, access, voice } = requireVoiceService(w);
  // Checked after the conversion, since a text that is not empty may have nothing left to speak.
  const spoken = toSpokenText(text);
  if (!spoken) throw new ApiError(400, 'nothing_to_say', 'There is nothing to say in this text.');
  await requireUrlAccess(w, access);
  return service.speak(access, { text: spoken, voice });
}
