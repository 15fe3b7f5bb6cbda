import type { LanguageModelUsage } from 'ai';
import { asFields } from '../../base/http/input';
import { readTokenCount } from '../../workspaces/settings/spendRules';

export interface TokenUsage {
  /** All input tokens, including the cached ones. */
  input: number;
  cachedInput: number;
  /**
   * Input tokens that the provider wrote to its prompt cache. Some providers charge extra for
   * them.
   */
  keptInput?: number;
  /** All output tokens, including reasoning. */
  output: number;
}

const countIn = (fields: unknown, name: string): number => readTokenCount(asFields(fields)[name]);

/**
 * Reads the token usage of a response; null if the server reports none. The AI SDK knows only the
 * usual field names, so others are read from the raw usage.
 */
export function readTokenUsage(usage: Partial<LanguageModelUsage>): TokenUsage | null {
  const { inputTokenDetails: details, raw } = usage;
  const [input, outputTokens] = [countIn(usage, 'inputTokens'), countIn(usage, 'outputTokens')];
  if (!input && !outputTokens) return null;
  const cachedCounts = [
    countIn(details, 'cacheReadTokens'),
    // DeepSeek and Mistral report cached tokens in fields of their own.
    countIn(raw, 'prompt_cache_hit_tokens'),
    countIn(raw, 'num_cached_tokens'),
  ];
  const cachedInput = Math.min(Math.max(...cachedCounts), input);
  const keptInput = Math.min(countIn(details, 'cacheWriteTokens'), input - cachedInput);
  // Some providers, such as xAI, count reasoning tokens only in the total.
  const output = Math.max(outputTokens, countIn(raw, 'total_tokens') - input);
  return { input, cachedInput, keptInput, output };
}
