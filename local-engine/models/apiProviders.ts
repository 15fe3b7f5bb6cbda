/** Makers whose models answer to a key, each under the group of the configuration that holds it. */
export const apiProviders = [
  { id: 'claudeApi', group: 'anthropic', name: 'Claude API', url: 'https://api.anthropic.com/v1' },
  { id: 'openai', group: 'openai', name: 'OpenAI', url: 'https://api.openai.com/v1' },
  {
    id: 'openrouter',
    group: 'openrouter',
    name: 'OpenRouter',
    url: 'https://openrouter.ai/api/v1',
  },
  { id: 'xaiApi', group: 'xai', name: 'xAI', url: 'https://api.x.ai/v1' },
  { id: 'deepseek', group: 'deepseek', name: 'DeepSeek', url: 'https://api.deepseek.com/v1' },
  { id: 'mistral', group: 'mistral', name: 'Mistral', url: 'https://api.mistral.ai/v1' },
  { id: 'groq', group: 'groq', name: 'Groq', url: 'https://api.groq.com/openai/v1' },
  { id: 'cerebras', group: 'cerebras', name: 'Cerebras', url: 'https://api.cerebras.ai/v1' },
  { id: 'minimax', group: 'minimax', name: 'MiniMax', url: 'https://api.minimax.io/v1' },
] as const;
