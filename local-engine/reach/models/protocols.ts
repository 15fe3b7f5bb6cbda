import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import type { LanguageModelMiddleware, wrapLanguageModel } from 'ai';
import type { Access } from './modelServer';

// The library would write to the terminal what nobody there can change.
globalThis.AI_SDK_LOG_WARNINGS = false;

/** How a server is spoken to. Almost all know the first one. */
export type Protocol = 'openai' | 'anthropic' | 'google';

type Model = Parameters<typeof wrapLanguageModel>[0]['model'];

interface Spoken {
  /** Proves with the key who asks. */
  sign: (key: string) => Record<string, string>;
  /** The address below which its calls lie. */
  base: (url: string) => string;
  list: string;
  open: (settings: Settings, id: string) => Model;
  middleware?: LanguageModelMiddleware;
}

interface Settings {
  baseURL: string;
  key: string;
  headers: Record<string, string>;
  fetch: typeof fetch;
}

const same = (url: string) => url;

/** Gemini wishes the common word for how hard to think in words of its own. */
const googleThinking: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  async transformParams({ params, model }) {
    const effort = params.providerOptions?.openaiCompatible?.reasoningEffort;
    const budgets: Record<string, number> = { low: 1024, medium: 8192, high: 24_576 };
    const budget = budgets[String(effort)];
    const isOlder = /gemini-[12]/.test(model.modelId);
    const level = isOlder ? { thinkingBudget: budget } : { thinkingLevel: String(effort) };
    const thinkingConfig = { includeThoughts: true, ...(budget && level) };
    const canThink = !/gemini-(1|2\.0)|gemma/.test(model.modelId);
    return canThink ? { ...params, providerOptions: { google: { thinkingConfig } } } : params;
  },
};

/** What was sent before costs a tenth when it is sent again. */
const anthropicCache: LanguageModelMiddleware = {
  specificationVersion: 'v3',
  transformParams: async ({ params }) => ({
    ...params,
    providerOptions: { anthropic: { cacheControl: { type: 'ephemeral' } } },
  }),
};

export const protocols: Record<Protocol, Spoken> = {
  openai: {
    sign: (key) => ({ authorization: `Bearer ${key}` }),
    base: same,
    list: '/models',
    open: ({ key: _, ...settings }, id) =>
      createOpenAICompatible({ name: 'server', includeUsage: true, ...settings }).chatModel(id),
  },
  // Only in its own protocol it lists its models and remembers what it was sent before.
  anthropic: {
    sign: (key) => ({ 'x-api-key': key, 'anthropic-version': '2023-06-01' }),
    base: same,
    list: '/models?limit=1000',
    open: ({ key, ...settings }, id) => createAnthropic({ apiKey: key, ...settings })(id),
    middleware: anthropicCache,
  },
  // Its newest models refuse a conversation with tools that comes in the common protocol.
  google: {
    sign: (key) => ({ 'x-goog-api-key': key }),
    base: (url) => url.replace(/\/openai$/, ''),
    list: '/models?pageSize=1000',
    open: ({ key, ...settings }, id) => createGoogleGenerativeAI({ apiKey: key, ...settings })(id),
    middleware: googleThinking,
  },
};

/** What is spoken at an address that the user has given. */
export function protocolOf({ url, protocol }: Pick<Access, 'url' | 'protocol'>): Protocol {
  if (protocol) return protocol;
  const { hostname } = new URL(url);
  if (hostname === 'api.anthropic.com') return 'anthropic';
  return hostname === 'generativelanguage.googleapis.com' ? 'google' : 'openai';
}

/** Whether models are given a PDF as it is. In the common protocol hardly any server takes one. */
export const takesPdfs = (access: Pick<Access, 'url' | 'protocol'>): boolean =>
  protocolOf(access) !== 'openai' || new URL(access.url).hostname === 'api.openai.com';
