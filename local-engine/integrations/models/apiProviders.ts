import type { ProtocolVariant } from './protocols';

export interface ApiProvider {
  id: string;
  configGroup: string;
  name: string;
  url: string;
  protocol?: ProtocolVariant;
  /**
   * Matches the models that are suitable as the default. If several match, the newest version is
   * used.
   */
  defaultModelPattern: RegExp;
  /**
   * The smallest context window of the provider's current models. Set if its model list does not
   * contain the sizes.
   */
  contextWindow?: number;
  /** Path for checking a key. Needed if the provider shows its model list without one. */
  keyPath?: string;
  /** Fixed model list of a provider that has no endpoint for it. */
  models?: string[];
}

/** Providers that need only an API key. */
export const apiProviders: ApiProvider[] = [
  {
    id: 'claudeApi',
    configGroup: 'anthropic',
    name: 'Claude API',
    url: 'https://api.anthropic.com/v1',
    protocol: 'anthropic',
    defaultModelPattern: /sonnet/,
    contextWindow: 200_000,
  },
  {
    id: 'openai',
    configGroup: 'openai',
    name: 'OpenAI',
    url: 'https://api.openai.com/v1',
    protocol: 'responses',
    defaultModelPattern: /^gpt-[\d.]+(-sol)?$/,
    contextWindow: 128_000,
  },
  {
    id: 'openrouter',
    configGroup: 'openrouter',
    name: 'OpenRouter',
    url: 'https://openrouter.ai/api/v1',
    defaultModelPattern: /^openrouter\/auto$/,
    keyPath: '/key',
  },
  {
    id: 'xaiApi',
    configGroup: 'xai',
    name: 'xAI',
    url: 'https://api.x.ai/v1',
    defaultModelPattern: /^grok-[\d.]+(-\d+)?$/,
    contextWindow: 128_000,
  },
  {
    id: 'deepseek',
    configGroup: 'deepseek',
    name: 'DeepSeek',
    url: 'https://api.deepseek.com/v1',
    protocol: 'deepseek',
    defaultModelPattern: /^deepseek-(chat|v[\d.]+-flash)$/,
    contextWindow: 64_000,
  },
  {
    id: 'mistral',
    configGroup: 'mistral',
    name: 'Mistral',
    url: 'https://api.mistral.ai/v1',
    protocol: 'mistral',
    defaultModelPattern: /^mistral-(medium|large)-latest$/,
  },
  {
    id: 'groq',
    configGroup: 'groq',
    name: 'Groq',
    url: 'https://api.groq.com/openai/v1',
    defaultModelPattern: /gpt-oss-120b|versatile/,
  },
  {
    id: 'cerebras',
    configGroup: 'cerebras',
    name: 'Cerebras',
    url: 'https://api.cerebras.ai/v1',
    defaultModelPattern: /gpt-oss-120b/,
    contextWindow: 64_000,
  },
  {
    id: 'minimax',
    configGroup: 'minimax',
    name: 'MiniMax',
    url: 'https://api.minimax.io/v1',
    defaultModelPattern: /^MiniMax-M/,
    contextWindow: 128_000,
    models: ['MiniMax-M2'],
  },
];

const GEMINI = 'generativelanguage.googleapis.com';

/**
 * Returns the pattern that finds a suitable default model on a server with this address.
 * Undefined for unknown servers.
 */
export function defaultModelPatternFor(url: string): RegExp | undefined {
  const { hostname } = new URL(url);
  if (hostname === GEMINI) return /^gemini-[\d.]+-flash$/;
  return apiProviders.find((provider) => new URL(provider.url).hostname === hostname)
    ?.defaultModelPattern;
}
