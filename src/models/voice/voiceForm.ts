import { DEFAULT_OPENAI_VOICE } from '../../engine/openAiVoices';
import type { EngineConfig, TtsSettings } from '../../engine/records/providerTypes';
import { defaultVoiceFor, isDirectKeyProvider, TTS_KEY_FIELDS } from './voiceProviders';

export interface VoiceForm {
  provider: string;
  voice: string;
  baseUrl: string;
  model: string;
  everyReply: boolean;
  speed: string;
}

export const toVoiceForm = (tts: TtsSettings): VoiceForm => ({
  provider: tts.provider,
  voice: tts.voice,
  baseUrl: tts.baseUrl,
  model: tts.model,
  everyReply: tts.everyReply,
  speed: String(tts.playbackRate || 1),
});

/**
 * Returns the new values of the form after the user has selected another provider. If it is the
 * saved one, its saved settings return.
 */
export function changeProvider(
  provider: string,
  voice: string,
  saved: TtsSettings,
): Partial<VoiceForm> {
  if (provider === saved.provider) {
    return { provider, voice: saved.voice, model: saved.model, baseUrl: saved.baseUrl };
  }
  return { provider, voice: defaultVoiceFor(provider, voice), model: '' };
}

export const getVoiceToSave = ({ provider, voice }: VoiceForm): string => {
  if (provider === 'openai') return voice.trim() || DEFAULT_OPENAI_VOICE;
  return isDirectKeyProvider(provider) ? voice.trim() : voice;
};

/** Returns the change of the configuration, with the key if the user has entered one. */
export function buildVoicePatch(
  form: VoiceForm,
  typedKey: string,
  live: EngineConfig['live'],
): object {
  const { provider, baseUrl, model, everyReply, speed } = form;
  const key = typedKey.trim();
  const tts = {
    provider,
    voice: getVoiceToSave(form),
    baseUrl,
    model,
    everyReply,
    playbackRate: Number(speed),
  };
  if (!key) return { tts };
  if (!isDirectKeyProvider(provider)) {
    const field = TTS_KEY_FIELDS[provider];
    return { tts: field ? { ...tts, [field]: key } : tts };
  }
  const isForCalls = provider === 'openai' && (live.provider || 'openai') === 'openai';
  return { [provider]: { key }, tts, ...(isForCalls && { live: { provider: 'openai' } }) };
}
