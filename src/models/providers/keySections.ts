import type { EngineConfig, ProviderInstance } from '../../engine/records/providerTypes';

/** The sections of the engine's configuration that hold an API key, with their labels. */
export const API_KEY_SECTIONS = [
  ['anthropic', 'Anthropic API'],
  ['openai', 'OpenAI API'],
  ['openrouter', 'OpenRouter'],
  ['xai', 'xAI'],
  ['deepseek', 'DeepSeek'],
  ['groq', 'Groq'],
  ['mistral', 'Mistral'],
  ['minimax', 'MiniMax'],
  ['cerebras', 'Cerebras'],
  ['greenference', 'Greenference'],
  ['modelgo', 'ModelGo'],
  ['meta', 'Meta'],
  ['opencodeGo', 'OpenCode Go'],
] as const;

/** The instances whose id differs from their section. */
const sectionsByInstance: Record<string, string> = { claudeApi: 'anthropic', xaiApi: 'xai' };

const testableSections = new Set([
  'anthropic',
  'openai',
  'openrouter',
  'openaiCompat',
  'xai',
  'mistral',
  'cerebras',
  'groq',
  'greenference',
  'modelgo',
  'meta',
]);

/** Whether the engine can test a key before saving it. */
export const isKeyTestable = (section: string): boolean => testableSections.has(section);

export const keySectionOfInstance = ({ access, instanceId }: ProviderInstance): string | null =>
  access === 'api' ? (sectionsByInstance[instanceId] ?? instanceId) : null;

export const instanceIdOfKeySection = (section: string): string =>
  Object.keys(sectionsByInstance).find((id) => sectionsByInstance[id] === section) ?? section;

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
  // A first key must not switch all Claude bots to it. A replaced key keeps the current setting.
  if (section === 'anthropic') {
    return { anthropic: isReplacing ? { key } : { key, everyClaudeBot: false } };
  }
  if (section === 'opencodeGo') return { opencodeGo: { apiKey: key } };
  return { [section]: section === 'openaiCompat' && url ? { key, url } : { key } };
}
