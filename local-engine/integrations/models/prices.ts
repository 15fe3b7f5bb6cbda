import { isRecord } from '../../base/http/input';
import type { TokenUsage } from './tokenUsage';

/**
 * US dollars per million tokens: input, cached input, output, and input that is written to the
 * cache. Without the last one, `CACHE_WRITE_FACTOR` applies.
 */
export type Price = [input: number, cachedInput: number, output: number, keptInput?: number];

/**
 * Public list prices of October 2026. Where a price changes with the hour or is reduced for a
 * while, the higher one is used. The cost of a model that is missing here is unknown, not zero.
 */
const prices: Record<string, Price> = {
  'gpt-6.1-sol': [2, 0.1, 10],
  'gpt-6-astra': [10, 1, 50],
  'gpt-6-sol': [2, 0.2, 10],
  'gpt-6-luna': [0.1, 0.01, 0.5],
  'gpt-5.6-sol': [4, 0.4, 20],
  'gpt-5.6-terra': [2, 0.2, 12],
  'gpt-5.6-luna': [0.2, 0.02, 1.2],
  'gpt-5.5': [5, 0.5, 30],
  'gpt-5.4': [2.5, 0.25, 15],
  'gpt-5.4-mini': [0.75, 0.075, 4.5],
  'gpt-5.4-nano': [0.2, 0.02, 1.25],
  'gpt-5.2': [1.75, 0.175, 14],
  'gpt-5.1': [1.25, 0.125, 10],
  'gpt-5': [1.25, 0.125, 10],
  'gpt-5-mini': [0.25, 0.025, 2],
  'gpt-5-nano': [0.05, 0.005, 0.4],
  'gpt-4.1': [2, 0.5, 8],
  'gpt-4.1-mini': [0.4, 0.1, 1.6],
  'gpt-4.1-nano': [0.1, 0.025, 0.4],
  'gpt-4o': [2.5, 1.25, 10],
  'gpt-4o-mini': [0.15, 0.075, 0.6],
  o3: [2, 0.5, 8],
  'o4-mini': [1.1, 0.275, 4.4],

  'claude-fable-5-1': [10, 0.25, 50],
  'claude-fable-5': [10, 1, 50],
  'claude-opus-5-5': [4, 0.2, 20],
  'claude-opus-5': [5, 0.5, 25],
  'claude-opus-4-8': [5, 0.5, 25],
  'claude-opus-4-7': [5, 0.5, 25],
  'claude-opus-4-6': [5, 0.5, 25],
  'claude-opus-4-5': [5, 0.5, 25],
  'claude-sonnet-5-5': [2, 0.1, 10],
  'claude-sonnet-5': [2, 0.2, 10],
  'claude-sonnet-4-6': [3, 0.3, 15],
  'claude-sonnet-4-5': [3, 0.3, 15],
  'claude-haiku-5-5': [0.1, 0.01, 0.5],
  'claude-haiku-4-5': [1, 0.1, 5],

  'gemini-4-argon': [4, 0.2, 20],
  'gemini-3.8-flash': [1.5, 0.15, 7.5],
  'gemini-3.7-flash': [1.5, 0.15, 7.5],
  'gemini-3.5-flash': [1.5, 0.15, 9],
  'gemini-3.5-flash-lite': [0.3, 0.03, 2.5],
  'gemini-3.1-pro-preview': [2, 0.2, 12],
  'gemini-2.5-pro': [1.25, 0.125, 10],
  'gemini-2.5-flash': [0.3, 0.03, 2.5],
  'gemini-2.5-flash-lite': [0.1, 0.01, 0.4],

  'grok-4.7': [2, 0.5, 6],
  'grok-4.6': [2, 0.5, 6],
  'grok-4.5': [2, 0.3, 6],
  'grok-4.3': [1.25, 0.2, 2.5],
  'grok-code-fast-1': [0.2, 0.02, 1.5],

  'deepseek-v4-pro': [1.32, 0.044, 3.96],
  'deepseek-v4-flash': [0.3, 0.006, 1.2],
  'deepseek-flash': [0.3, 0.006, 1.2],

  'mistral-medium': [1.5, 0.15, 7.5],
  'mistral-small': [0.1, 0.1, 0.3],
  codestral: [0.3, 0.3, 0.9],

  'llama-3.3-70b-versatile': [0.59, 0.59, 0.79],
  'llama-3.1-8b-instant': [0.05, 0.05, 0.08],
};

/** Factor on the input price for writing to the prompt cache, at providers that charge for it. */
const CACHE_WRITE_FACTOR = 1.25;

/** Some providers multiply the price of all tokens when a request is long. */
const longRequestSurcharges: {
  models: RegExp;
  inputAbove: number;
  inputFactor: number;
  outputFactor: number;
}[] = [
  {
    models: /^gpt-(5\.[4-6](-sol|-terra|-luna)?|6.*)$/,
    inputAbove: 272_000,
    inputFactor: 2,
    outputFactor: 1.5,
  },
  {
    models: /^claude-sonnet-4-5$|^gemini-(2\.5|3\.1)-pro/,
    inputAbove: 200_000,
    inputFactor: 2,
    outputFactor: 1.5,
  },
  { models: /^grok-4\./, inputAbove: 200_000, inputFactor: 2, outputFactor: 2 },
  { models: /^claude-haiku-5-5$/, inputAbove: 100_000, inputFactor: 5, outputFactor: 5 },
];

/** Removes the provider before the name and the release date after it. */
const normalizeModelName = (model: string): string =>
  model
    .toLowerCase()
    .replace(/^.*\//, '')
    .replace(/-(latest|\d{4}-\d{2}-\d{2}|20\d{6})$/, '');

const MILLION = 1_000_000;

/** Reads the price in a server's model list, which is in US dollars per token. */
export function readPrice(pricing: unknown): Price | undefined {
  if (!isRecord(pricing)) return undefined;
  const { prompt = pricing.input, completion = pricing.output } = pricing;
  const { input_cache_read: cacheRead, input_cache_write: cacheWrite } = pricing;
  // A number is the price per million tokens at some servers, and a negative price means that it
  // varies. Neither can be used.
  const dollars = (value: unknown) =>
    typeof value === 'string' && value !== '' ? Number(value) * MILLION : -1;
  const [inputPrice, outputPrice] = [dollars(prompt), dollars(completion)];
  if (!(inputPrice >= 0 && outputPrice >= 0)) return undefined;
  const [cachedPrice, cacheWritePrice] = [dollars(cacheRead), dollars(cacheWrite)];
  const price = [inputPrice, cachedPrice >= 0 ? cachedPrice : inputPrice, outputPrice] as const;
  return cacheWritePrice > 0 ? [...price, cacheWritePrice] : [...price];
}

/**
 * Returns the cost of a request in US dollars, by the price of the server or else the public one.
 * Null if neither is known.
 */
export function costOf(
  model: string,
  { input, cachedInput, keptInput = 0, output }: TokenUsage,
  listed?: Price,
): number | null {
  const name = normalizeModelName(model);
  const price = listed ?? (Object.hasOwn(prices, name) ? prices[name] : undefined);
  if (!price) return null;
  const [inputPrice, cachedPrice, outputPrice, cacheWritePrice = inputPrice * CACHE_WRITE_FACTOR] =
    price;
  const surcharge = longRequestSurcharges.find(
    ({ models, inputAbove }) => !listed && input > inputAbove && models.test(name),
  );
  const inputCost =
    (input - cachedInput - keptInput) * inputPrice +
    cachedInput * cachedPrice +
    keptInput * cacheWritePrice;
  return (
    (inputCost * (surcharge?.inputFactor ?? 1) +
      output * outputPrice * (surcharge?.outputFactor ?? 1)) /
    MILLION
  );
}
