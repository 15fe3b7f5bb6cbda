import type { EngineConfig, ProviderInstance } from '../../engine/records/providerTypes';

/** The groups of the configuration that hold a maker's key, with the names they are shown by. */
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

/** Where the name of an instance is another one than that of its group. */
const ownSections: Record<string, string> = { claudeApi: 'anthropic', xaiApi: 'xai' };

const testable = new Set([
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

/** Whether the engine can try a key before it is saved. */
export const isKeyTestable = (section: string): boolean => testable.has(section);

export const keySectionOfInstance = ({ access, instanceId }: ProviderInstance): string | null =>
  access === 'api' ? (ownSections[instanceId] ?? instanceId) : null;

export const instanceIdOfKeySection = (section: string): string =>
  Object.keys(ownSections).find((id) => ownSections[id] === section) ?? section;

/** Whether the engine holds a key of this group already. */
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

/** The change of the configuration that stores a key. */
export function providerKeyPayload({ section, key, url, isReplacing }: NewKey): object {
  // A first key must not move every bot to it; a later one leaves that choice alone.
  if (section === 'anthropic') {
    return { anthropic: isReplacing ? { key } : { key, everyClaudeBot: false } };
  }
  if (section === 'opencodeGo') return { opencodeGo: { apiKey: key } };
  return { [section]: section === 'openaiCompat' && url ? { key, url } : { key } };
}
