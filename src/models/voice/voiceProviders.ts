import { DEFAULT_OPENAI_VOICE, OPENAI_VOICES } from '../../engine/openAiVoices';

interface VoiceProvider {
  id: string;
  label: string;
}

/** The text-to-speech providers. Only the first label has a translation. */
export const TTS_PROVIDERS: readonly VoiceProvider[] = [
  { id: 'system', label: 'Системный голос' },
  { id: 'chatterbox', label: 'Chatterbox' },
  { id: 'openai', label: 'OpenAI' },
  { id: 'elevenlabs', label: 'ElevenLabs' },
  { id: 'gemini', label: 'Gemini' },
  { id: 'fish', label: 'Fish Audio' },
  { id: 'cartesia', label: 'Cartesia' },
  { id: 'xai', label: 'xAI' },
  { id: 'deepseek', label: 'DeepSeek' },
];

export const ttsProviderLabel = (id: string): string =>
  TTS_PROVIDERS.find((one) => one.id === id)?.label ?? id;

/** The configuration field for the key of each provider. */
export const TTS_KEY_FIELDS: Readonly<Record<string, string | undefined>> = {
  elevenlabs: 'key',
  fish: 'fishKey',
  gemini: 'geminiKey',
  cartesia: 'cartesiaKey',
};

export type DirectKeyProvider = 'openai' | 'xai' | 'deepseek';

/** Providers whose key enables both their voices and their chat models. */
export const DIRECT_KEY_TTS_PROVIDERS: Record<DirectKeyProvider, { field: string; name: string }> =
  {
    openai: { field: 'API-ключ OpenAI', name: 'OpenAI' },
    xai: { field: 'API-ключ xAI', name: 'xAI' },
    deepseek: { field: 'API-ключ DeepSeek', name: 'DeepSeek' },
  };

export const isDirectKeyProvider = (id: string): id is DirectKeyProvider =>
  Object.hasOwn(DIRECT_KEY_TTS_PROVIDERS, id);

const DEEPSEEK_VOICES: readonly string[] = ['stella', 'tide'];

const normalizeVoice = (voice: string) => voice.trim().toLowerCase();

export const isOpenAiVoice = (voice: string): boolean =>
  OPENAI_VOICES.includes(normalizeVoice(voice));

/** Returns the initial voice of a provider, which is the current one if the provider has it. */
export function defaultVoiceFor(provider: string, voice: string): string {
  if (provider === 'openai')
    return isOpenAiVoice(voice) ? normalizeVoice(voice) : DEFAULT_OPENAI_VOICE;
  if (provider === 'deepseek')
    return DEEPSEEK_VOICES.includes(normalizeVoice(voice)) ? normalizeVoice(voice) : 'stella';
  return '';
}

export const VOICE_SPEEDS: readonly string[] = ['0.75', '1', '1.25', '1.5', '1.75', '2'];
export const speedOptions = VOICE_SPEEDS.map((speed) => [speed, `${speed}×`] as const);
