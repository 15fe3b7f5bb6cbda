import { apiKeyProviderEntries } from '../../engine/records/apiKeyProviders';
import type { EngineConfig, ProviderInstance } from '../../engine/records/providerTypes';

/** The sections of the engine's configuration that hold an API key, with their labels. */
export const API_KEY_SECTIONS = apiKeyProviderEntries.map(
  ([id, { label }]) => [id, label] as const,
);

const findProvider = (section: string) => apiKeyProviderEntries.find(([id]) => id === section)?.[1];

/** Whether the engine can test a key before saving it. */
export const isKeyTestable = (section: string): boolean =>
  section === 'openaiCompat' || findProvider(section)?.canTestKey === true;

export const instanceIdOfKeySection = (section: string): string =>
  findProvider(section)?.instanceId ?? section;

export function keySectionOfInstance({ access, instanceId }: ProviderInstance): string | null {
  if (access !== 'api') return null;
  return (
    apiKeyProviderEntries.find(([, provider]) => provider.instanceId === instanceId)?.[0] ??
    instanceId
  );
}

/** Whether the engine already has a key for this section. */
export function hasSavedKey(config: EngineConfig | null, section: string | null): boolean {
  if (!config || !section) return false;
  if (section === 'openaiCompat') return config.parity656.openaiCompat.configured;
  return config.keys[section as keyof EngineConfig['keys']]?.configured ?? false;
}

export const isWebAddress = (text: string): boolean => /^https?:\/\//i.test(text.trim());

interface NewKey {
  section: string;
  key: string;
  url?: string;
  isReplacing: boolean;
}

/** Returns the change of the configuration that saves a key. */
export function providerKeyPayload({ section, key, url, isReplacing }: NewKey): object {
  // The first Anthropic key must not switch all Claude bots to this key. When a key is replaced,
  // the saved setting stays.
  if (section === 'anthropic') {
    return { anthropic: isReplacing ? { key } : { key, everyClaudeBot: false } };
  }
  if (section === 'opencodeGo') return { opencodeGo: { apiKey: key } };
  return { [section]: section === 'openaiCompat' && url ? { key, url } : { key } };
}
