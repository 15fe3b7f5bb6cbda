import type { LanguageModelUsage } from 'ai';
import { asFields } from '../../base/http/input';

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

/** A negative count would raise the spending caps, so it counts as not reported. */
const toCount = (reported: unknown): number => {
  const count = Number(reported);
  return Number.isFinite(count) && count > 0 ? count : 0;
};

const numberIn = (fields: unknown, name: string): number => toCount(asFields(fields)[name]);

/**
 * Reads the token usage of a response; null if the server reports none. The AI SDK knows only the
 * usual field names, so others are read from the raw usage.
 */
export function readTokenUsage(usage: Partial<LanguageModelUsage>): TokenUsage | null {
  const { inputTokenDetails: details, raw } = usage;
  const [input, outputTokens] = [toCount(usage.inputTokens), toCount(usage.outputTokens)];
  if (!input && !outputTokens) return null;
  const cachedCounts = [
    toCount(details?.cacheReadTokens),
    // DeepSeek and Mistral report cached tokens in fields of their own.
    numberIn(raw, 'prompt_cache_hit_tokens'),
    numberIn(raw, 'num_cached_tokens'),
  ];
  const cachedInput = Math.min(Math.max(...cachedCounts), input);
  const keptInput = Math.min(toCount(details?.cacheWriteTokens), input - cachedInput);
  // Some providers, such as xAI, count reasoning tokens only in the total.
  const output = Math.max(outputTokens, numberIn(raw, 'total_tokens') - input);
  return { input, cachedInput, keptInput, output };
}
