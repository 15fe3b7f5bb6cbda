interface ApiKeyProvider {
  label: string;
  /** The field of the configuration section that contains the key. The default is `key`. */
  keyField?: string;
  /** The id of the provider instance, if it differs from the configuration section. */
  instanceId?: string;
  /** Whether the engine can test a key before saving it. */
  canTestKey?: true;
}

/**
 * The model providers that use an API key, by their section of the engine's configuration. To add a
 * provider, add it here and to `apiProviders` in the engine.
 */
export const apiKeyProviders = {
  anthropic: { label: 'Anthropic API', instanceId: 'claudeApi', canTestKey: true },
  openai: { label: 'OpenAI API', canTestKey: true },
  openrouter: { label: 'OpenRouter', canTestKey: true },
  xai: { label: 'xAI', instanceId: 'xaiApi', canTestKey: true },
  deepseek: { label: 'DeepSeek' },
  groq: { label: 'Groq', canTestKey: true },
  mistral: { label: 'Mistral', canTestKey: true },
  minimax: { label: 'MiniMax' },
  cerebras: { label: 'Cerebras', canTestKey: true },
  greenference: { label: 'Greenference', canTestKey: true },
  modelgo: { label: 'ModelGo', canTestKey: true },
  meta: { label: 'Meta', canTestKey: true },
  opencodeGo: { label: 'OpenCode Go', keyField: 'apiKey' },
} satisfies Record<string, ApiKeyProvider>;

export type ProviderKeyName = keyof typeof apiKeyProviders;

export const apiKeyProviderEntries = Object.entries(apiKeyProviders) as [
  ProviderKeyName,
  ApiKeyProvider,
][];
