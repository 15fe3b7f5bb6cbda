/** The display names of AI providers, by the first word of an account id. */

const brands: Record<string, string> = {
  antigravity: 'Antigravity',
  openai: 'OpenAI',
  codex: 'OpenAI Codex',
  claude: 'Claude',
  anthropic: 'Anthropic',
  gemini: 'Gemini',
  google: 'Google',
  ollama: 'Ollama',
  kimi: 'Kimi',
  moonshot: 'Moonshot',
  grok: 'Grok',
  xai: 'xAI',
  deepseek: 'DeepSeek',
  mistral: 'Mistral',
  qwen: 'Qwen',
  openrouter: 'OpenRouter',
  cursor: 'Cursor',
  opencode: 'OpenCode',
  perplexity: 'Perplexity',
};

const modelWords: Record<string, string> = {
  gpt: 'GPT',
  ai: 'AI',
  xl: 'XL',
  vl: 'VL',
  r1: 'R1',
  o1: 'o1',
  o3: 'o3',
  o4: 'o4',
};

const findName = (names: Record<string, string>, word: string): string | undefined =>
  Object.hasOwn(names, word) ? names[word] : undefined;

const capitalize = (word: string) => word.charAt(0).toUpperCase() + word.slice(1);

export function providerBrandName(instanceId: string, label?: string): string {
  if (label?.trim()) return label;
  const [word = ''] = instanceId.toLowerCase().split(/[-_:/.\s]/);
  return findName(brands, word) ?? capitalize(word);
}

export function prettyModelId(id: string): string {
  const name = id.slice(id.lastIndexOf('/') + 1);
  return name
    .split(/[-_\s]+/)
    .filter(Boolean)
    .map((word) => findName(modelWords, word.toLowerCase()) ?? capitalize(word))
    .join(' ');
}

const families: [RegExp, string][] = [
  [/^(antigravity.*|gemini|google)$/, 'google'],
  [/^(claude.*|anthropic)$/, 'anthropic'],
  [/^(codex.*|openai|openai-codex)$/, 'openai'],
  [/^(xai|grok)$/, 'xai'],
  [/^deepseek$/, 'deepseek'],
];

/**
 * Returns the provider of the owner's account, for example "anthropic" for "Claude-Team". Guests
 * cannot change it. Returns an empty string for an unknown provider.
 */
export function lockedProviderFor(id: string): string {
  const name = id.trim().toLowerCase();
  return families.find(([pattern]) => pattern.test(name))?.[1] ?? '';
}
