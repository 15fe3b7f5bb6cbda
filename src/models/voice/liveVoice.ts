/*
 * Judges from the saved configuration alone whether a live call has what it needs. The two flags
 * of the live settings are enough by themselves; the check for the chosen provider runs only when
 * both are false.
 */
import type { EngineConfig } from '../../engine/records/providerTypes';

const keyChecks: Record<string, ((config: EngineConfig) => boolean) | undefined> = {
  openai: ({ keys, savedKeys, live }) =>
    keys.openai.configured || savedKeys.openaiLiveKey.configured || live.keySource === 'live',
  // Azure needs its endpoint, its deployment and one of two keys.
  azure: ({ savedKeys, live }) =>
    live.azureEndpoint !== '' &&
    live.azureDeployment !== '' &&
    (savedKeys.azureOpenAIKey.configured || savedKeys.azureSpeechKey.configured),
  gemini: ({ savedKeys }) => savedKeys.geminiTtsKey.configured,
  elevenlabs: ({ savedKeys }) => savedKeys.ttsKey.configured,
  fish: ({ savedKeys }) => savedKeys.fishAudioKey.configured,
};

/** Whether the keys that a live call needs are saved. */
export function isLiveVoiceReady(config: EngineConfig | null): boolean {
  if (!config) return false;
  const { ready, configured, provider } = config.live;
  // An empty provider counts as openai, and one missing from the table gives false.
  return ready || configured || (keyChecks[provider || 'openai']?.(config) ?? false);
}
