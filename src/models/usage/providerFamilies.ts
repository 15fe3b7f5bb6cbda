interface Family {
  id: string;
  label: string;
  pattern: RegExp;
}

/**
 * Groups accounts by their provider, because an account without usage data shows that of another
 * account of the same family. The first matching pattern counts.
 */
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

/** Returns the family of the first name that has one, or else the first name itself. */
export function providerFamilyOf(...names: (string | null | undefined)[]): string | null {
  const validNames = names.filter(
    (name) => typeof name === 'string' && name.trim() !== '',
  ) as string[];
  for (const name of validNames) {
    const family = families.find(({ pattern }) => pattern.test(name));
    if (family) return family.id;
  }
  return validNames[0]?.trim().toLowerCase() ?? null;
}

export const familyLabel = (id: string): string | undefined =>
  families.find((family) => family.id === id)?.label;
