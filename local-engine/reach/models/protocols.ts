import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import type { LanguageModelMiddleware, wrapLanguageModel } from 'ai';
import { spokenTo } from './chatHabits';
import { schemaForGemini } from './geminiSchema';
import type { Access } from './modelServer';

// The library would write to the terminal what nobody there can change.
globalThis.AI_SDK_LOG_WARNINGS = false;

/** The three families of protocols. Almost all servers know the first one. */
export type Protocol = 'openai' | 'anthropic' | 'google';

/** How a server is spoken to: makers of the first family have ways of their own. */
export type Manner = Protocol | 'responses' | 'deepseek' | 'mistral';

type Model = Parameters<typeof wrapLanguageModel>[0]['model'];
type Params = Parameters<NonNullable<LanguageModelMiddleware['transformParams']>>[0]['params'];
type Tool = Extract<NonNullable<Params['tools']>[number], { type: 'function' }>;

interface Spoken {
  /** Proves with the key who asks. */
  sign: (key: string) => Record<string, string>;
  /** The address below which its calls lie. */
  base: (url: string) => string;
  list: string;
  open: (settings: Settings, id: string) => Model;
  /** What goes along with each request, and how hard the model shall think, in the maker's words. */
  wish: (effort: string | undefined, model: string) => Params['providerOptions'];
  /** What a tool needs beside what all makers read. */
  tool?: (tool: Tool) => Partial<Tool>;
}

interface Settings {
  baseURL: string;
  key: string;
  headers: Record<string, string>;
  fetch: typeof fetch;
}

const same = (url: string) => url;

const chat = (maker: Parameters<typeof spokenTo>[0]): Spoken => ({
  sign: (key) => ({ authorization: `Bearer ${key}` }),
  base: same,
  list: '/models',
  open: ({ key: _, ...settings }, id) =>
    createOpenAICompatible({
      name: 'server',
      // Mistral counts unasked, and refuses a request that asks for it.
      includeUsage: maker !== 'mistral',
      transformRequestBody: spokenTo(maker),
      ...settings,
    }).chatModel(id),
  wish: (effort) => (effort ? { openaiCompatible: { reasoningEffort: effort } } : undefined),
});

/** Gemini wishes the common word for how hard to think in words of its own. */
function thinkAsGemini(effort: string | undefined, model: string): Params['providerOptions'] {
  if (/gemini-(1|2\.0)|gemma/.test(model)) return {};
  const budgets: Record<string, number> = { low: 1024, medium: 8192, high: 24_576 };
  const isOlder = /gemini-2/.test(model);
  const wish = isOlder ? { thinkingBudget: budgets[effort ?? ''] } : { thinkingLevel: effort };
  return { google: { thinkingConfig: { includeThoughts: true, ...(effort && wish) } } };
}

const spoken: Record<Manner, Spoken> = {
  openai: chat('openai'),
  deepseek: chat('deepseek'),
  mistral: chat('mistral'),
  // Elsewhere OpenAI's newest models refuse every tool. Nothing is kept there: the model's thoughts
  // come back with the next request.
  responses: {
    ...chat('openai'),
    open: ({ key, ...settings }, id) => createOpenAI({ apiKey: key, ...settings }).responses(id),
    wish: (effort) => ({ openai: { store: false, ...(effort && { reasoningEffort: effort }) } }),
    // It would take schemas word for word, and refuse those of most services.
    tool: () => ({ strict: false }),
  },
  // Only in its own protocol it lists its models and remembers what it was sent before, which costs a
  // tenth when it is sent again.
  anthropic: {
    sign: (key) => ({ 'x-api-key': key, 'anthropic-version': '2023-06-01' }),
    base: same,
    list: '/models?limit=1000',
    open: ({ key, ...settings }, id) => createAnthropic({ apiKey: key, ...settings })(id),
    wish: (effort) => ({
      anthropic: { cacheControl: { type: 'ephemeral' }, ...(effort && { effort }) },
    }),
  },
  // Its newest models refuse a conversation with tools that comes in the common protocol.
  google: {
    sign: (key) => ({ 'x-goog-api-key': key }),
    base: (url) => url.replace(/\/openai$/, ''),
    list: '/models?pageSize=1000',
    open: ({ key, ...settings }, id) => createGoogleGenerativeAI({ apiKey: key, ...settings })(id),
    wish: thinkAsGemini,
    tool: ({ inputSchema }) => ({ inputSchema: schemaForGemini(inputSchema) }),
  },
};

const hosts: Record<string, Manner> = {
  'api.anthropic.com': 'anthropic',
  'generativelanguage.googleapis.com': 'google',
  'api.openai.com': 'responses',
  'api.deepseek.com': 'deepseek',
  'api.mistral.ai': 'mistral',
};

type Place = Pick<Access, 'url' | 'protocol'>;

/** What is spoken at an address that the user has given. */
const mannerOf = ({ url, protocol }: Place): Manner =>
  protocol ?? hosts[new URL(url).hostname] ?? 'openai';

export const speakWith = (access: Place): Spoken => spoken[mannerOf(access)];

export function protocolOf(access: Place): Protocol {
  const manner = mannerOf(access);
  return manner === 'anthropic' || manner === 'google' ? manner : 'openai';
}

/** Whether models are given a PDF as it is. In the common protocol hardly any server takes one. */
export const takesPdfs = (access: Place): boolean =>
  ['responses', 'anthropic', 'google'].includes(mannerOf(access));

/** Under this name a request says how hard the model shall think, whoever it is. */
export const wishFor = (effort: string | undefined) => (effort ? { tolva: { effort } } : undefined);

/** Says the wishes of a request in the words of its maker. */
export const inOwnWords = ({ wish, tool }: Spoken): LanguageModelMiddleware => ({
  specificationVersion: 'v3',
  async transformParams({ params, model }) {
    const { effort } = params.providerOptions?.tolva ?? {};
    const tools = params.tools?.map((one) =>
      one.type === 'function' ? { ...one, ...tool?.(one) } : one,
    );
    const providerOptions = wish(typeof effort === 'string' ? effort : undefined, model.modelId);
    return { ...params, tools, providerOptions };
  },
});
