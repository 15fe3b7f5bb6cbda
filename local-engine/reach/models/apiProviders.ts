import type { Manner } from './protocols';

export interface ApiProvider {
  id: string;
  /** The group of the configuration that holds the key. */
  group: string;
  name: string;
  url: string;
  protocol?: Manner;
  /** Its usual model; of several that fit, the newest. */
  favourite: RegExp;
  /** The least that its present models read, where its list does not say it. */
  contextWindow?: number;
  /** Where a key is tried, if the list of models is open to everybody. */
  keyPath?: string;
  /** Its models, if it keeps no list. */
  models?: string[];
}

/** Makers whose models answer to a key. */
export const apiProviders: ApiProvider[] = [
  {
    id: 'claudeApi',
    group: 'anthropic',
    name: 'Claude API',
    url: 'https://api.anthropic.com/v1',
    protocol: 'anthropic',
    favourite: /sonnet/,
    contextWindow: 200_000,
  },
  {
    id: 'openai',
    group: 'openai',
    name: 'OpenAI',
    url: 'https://api.openai.com/v1',
    protocol: 'responses',
    favourite: /^gpt-[\d.]+(-sol)?$/,
    contextWindow: 128_000,
  },
  {
    id: 'openrouter',
    group: 'openrouter',
    name: 'OpenRouter',
    url: 'https://openrouter.ai/api/v1',
    favourite: /^openrouter\/auto$/,
    keyPath: '/key',
  },
  {
    id: 'xaiApi',
    group: 'xai',
    name: 'xAI',
    url: 'https://api.x.ai/v1',
    favourite: /^grok-[\d.]+(-\d+)?$/,
    contextWindow: 128_000,
  },
  {
    id: 'deepseek',
    group: 'deepseek',
    name: 'DeepSeek',
    url: 'https://api.deepseek.com/v1',
    protocol: 'deepseek',
    favourite: /^deepseek-(chat|v[\d.]+-flash)$/,
    contextWindow: 64_000,
  },
  {
    id: 'mistral',
    group: 'mistral',
    name: 'Mistral',
    url: 'https://api.mistral.ai/v1',
    protocol: 'mistral',
    favourite: /^mistral-(medium|large)-latest$/,
  },
  {
    id: 'groq',
    group: 'groq',
    name: 'Groq',
    url: 'https://api.groq.com/openai/v1',
    favourite: /gpt-oss-120b|versatile/,
  },
  {
    id: 'cerebras',
    group: 'cerebras',
    name: 'Cerebras',
    url: 'https://api.cerebras.ai/v1',
    favourite: /gpt-oss-120b/,
    contextWindow: 64_000,
  },
  {
    id: 'minimax',
    group: 'minimax',
    name: 'MiniMax',
    url: 'https://api.minimax.io/v1',
    favourite: /^MiniMax-M/,
    contextWindow: 128_000,
    models: ['MiniMax-M2'],
  },
];

const GEMINI = 'generativelanguage.googleapis.com';

/** The usual models at an address that a user has entered. */
export function favouriteAt(url: string): RegExp | undefined {
  const { hostname } = new URL(url);
  if (hostname === GEMINI) return /^gemini-[\d.]+-flash$/;
  return apiProviders.find((maker) => new URL(maker.url).hostname === hostname)?.favourite;
}
