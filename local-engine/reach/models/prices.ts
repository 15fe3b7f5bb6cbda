import { isRecord } from '../../base/http/input';
import type { Tokens } from './countedTokens';

/** In dollars for a million tokens: sent, sent again and still known to the provider, written, and, where
 * it is not the usual share, sent and noted by the provider. */
export type Price = [input: number, cachedInput: number, output: number, keptInput?: number];

/** Public list prices as they stood in October 2026. Where a price changes with the hour or is lowered
 * for a while, the higher one stands here. A model that is missing costs an unknown amount, not
 * nothing. */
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

/** Where makers note what they were sent, they charge a quarter more for it. */
const KEPT = 1.25;

/** Some charge all tokens of a long request so many times as high: the sent ones, and the written. */
const longRequests: { models: RegExp; from: number; sent: number; written: number }[] = [
  { models: /^gpt-(5\.[4-6](-sol|-terra|-luna)?|6.*)$/, from: 272_000, sent: 2, written: 1.5 },
  { models: /^claude-sonnet-4-5$|^gemini-(2\.5|3\.1)-pro/, from: 200_000, sent: 2, written: 1.5 },
  { models: /^grok-4\./, from: 200_000, sent: 2, written: 2 },
  { models: /^claude-haiku-5-5$/, from: 100_000, sent: 5, written: 5 },
];

/** The name without its maker before it and the day of its release behind it. */
const plainName = (model: string): string =>
  model
    .toLowerCase()
    .replace(/^.*\//, '')
    .replace(/-(latest|\d{4}-\d{2}-\d{2}|20\d{6})$/, '');

const MILLION = 1_000_000;

/** The price in a server's list of models, which names dollars for a single token. */
export function readPrice(pricing: unknown): Price | undefined {
  if (!isRecord(pricing)) return undefined;
  const { prompt = pricing.input, completion = pricing.output } = pricing;
  const { input_cache_read: again, input_cache_write: kept } = pricing;
  // A number there is the price of a million at some servers, and below zero it depends.
  const dollars = (value: unknown) =>
    typeof value === 'string' && value !== '' ? Number(value) * MILLION : -1;
  const [sent, written] = [dollars(prompt), dollars(completion)];
  if (!(sent >= 0 && written >= 0)) return undefined;
  const [sentAgain, sentAndKept] = [dollars(again), dollars(kept)];
  const price = [sent, sentAgain >= 0 ? sentAgain : sent, written] as const;
  return sentAndKept > 0 ? [...price, sentAndKept] : [...price];
}

/** What a request costs in dollars, by the price that its server lists or else by the public one;
 * null when neither is known. */
export function costOf(
  model: string,
  { input, cachedInput, keptInput = 0, output }: Tokens,
  listed?: Price,
): number | null {
  const name = plainName(model);
  const price = listed ?? (Object.hasOwn(prices, name) ? prices[name] : undefined);
  if (!price) return null;
  const [sent, sentAgain, written, sentAndKept = sent * KEPT] = price;
  const long = longRequests.find(
    ({ models, from }) => !listed && input > from && models.test(name),
  );
  const inputCost =
    (input - cachedInput - keptInput) * sent + cachedInput * sentAgain + keptInput * sentAndKept;
  return (inputCost * (long?.sent ?? 1) + output * written * (long?.written ?? 1)) / MILLION;
}
