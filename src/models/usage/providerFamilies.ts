interface Family {
  id: string;
  label: string;
  pattern: RegExp;
}

/** Subscriptions whose windows count for each other's models. The first that fits decides. */
const families: Family[] = [
  { id: 'gemini', label: 'Gemini', pattern: /gemini|antigravity|google|neon/i },
  { id: 'openai', label: 'Codex', pattern: /codex|openai|chatgpt|\bgpt/i },
  { id: 'claude', label: 'Claude', pattern: /claude|anthropic/i },
  { id: 'grok', label: 'Grok', pattern: /grok|xai\b|\bx\.ai\b/i },
  { id: 'kimi', label: 'Kimi', pattern: /kimi|moonshot/i },
  { id: 'qwen', label: 'Qwen', pattern: /qwen/i },
  { id: 'deepseek', label: 'DeepSeek', pattern: /deepseek/i },
  { id: 'mistral', label: 'Mistral', pattern: /mistral/i },
  { id: 'ollama', label: 'Ollama', pattern: /ollama/i },
];

/** The family of the first name that has one, else that name itself. */
export function providerFamilyOf(...names: (string | null | undefined)[]): string | null {
  const known = names.filter((name) => typeof name === 'string' && name.trim() !== '') as string[];
  for (const name of known) {
    const family = families.find(({ pattern }) => pattern.test(name));
    if (family) return family.id;
  }
  return known[0]?.trim().toLowerCase() ?? null;
}

export const familyLabel = (id: string): string | undefined =>
  families.find((family) => family.id === id)?.label;
