import type { LanguageModelUsage } from 'ai';
import { asFields } from '../../base/http/input';

export interface Tokens {
  /** Everything that was sent, also what the provider knew already. */
  input: number;
  cachedInput: number;
  /** What the provider noted of it, to know it again. Some charge for that. */
  keptInput?: number;
  /** Everything that was written, thoughts as well. */
  output: number;
}

const numberIn = (fields: unknown, name: string): number => Number(asFields(fields)[name]) || 0;

/** How many tokens of each kind a request has used, as its maker counts; null where that says nothing.
 * The libraries know only the usual names. */
export function readTokens(usage: Partial<LanguageModelUsage>): Tokens | null {
  const { inputTokens: input = 0, outputTokens = 0, inputTokenDetails: details, raw } = usage;
  if (!input && !outputTokens) return null;
  const known = [
    details?.cacheReadTokens ?? 0,
    // DeepSeek and Mistral.
    numberIn(raw, 'prompt_cache_hit_tokens'),
    numberIn(raw, 'num_cached_tokens'),
  ];
  const cachedInput = Math.min(Math.max(...known), input);
  const keptInput = Math.min(details?.cacheWriteTokens ?? 0, input - cachedInput);
  // Some count thoughts only in the sum of all, as xAI does.
  const output = Math.max(outputTokens, numberIn(raw, 'total_tokens') - input);
  return { input, cachedInput, keptInput, output };
}
