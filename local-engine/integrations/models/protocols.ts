import { createAnthropic } from '@ai-sdk/anthropic';
import { createGoogleGenerativeAI } from '@ai-sdk/google';
import { createOpenAI } from '@ai-sdk/openai';
import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import type { LanguageModelMiddleware, wrapLanguageModel } from 'ai';
import { formatRequestFor } from './chatRequestFormat';
import { toGeminiSchema } from './geminiSchema';
import type { ModelServerAccess } from './modelServer';

// The AI SDK would print warnings that the user can do nothing about.
globalThis.AI_SDK_LOG_WARNINGS = false;

/** The families of protocols. Almost all servers support `openai`. */
export type Protocol = 'openai' | 'anthropic' | 'google';

/**
 * The protocols that the engine distinguishes. Some providers of the `openai` family differ from
 * its usual form, so they have a variant of their own.
 */
export type ProtocolVariant = Protocol | 'responses' | 'deepseek' | 'mistral';

type Model = Parameters<typeof wrapLanguageModel>[0]['model'];
type Params = Parameters<NonNullable<LanguageModelMiddleware['transformParams']>>[0]['params'];
type Tool = Extract<NonNullable<Params['tools']>[number], { type: 'function' }>;

interface ProtocolAdapter {
  authHeaders: (key: string) => Record<string, string>;
  baseUrl: (url: string) => string;
  modelListPath: string;
  createModel: (settings: ModelSettings, id: string) => Model;
  /** Provider options of each request, including the reasoning effort. */
  requestOptions: (effort: string | undefined, model: string) => Params['providerOptions'];
  /** Tool fields that the provider needs in another form. */
  adaptTool?: (definition: Tool) => Partial<Tool>;
}

interface ModelSettings {
  baseURL: string;
  key: string;
  headers: Record<string, string>;
  fetch: typeof fetch;
}

const unchanged = (url: string) => url;

/** For a server without a key, people type any word, also one that a header cannot contain. */
const encodeKey = (key: string) => key.replace(/[^ -~]+/gu, encodeURIComponent);

const createChatAdapter = (provider: Parameters<typeof formatRequestFor>[0]): ProtocolAdapter => ({
  authHeaders: (key) => ({ authorization: `Bearer ${encodeKey(key)}` }),
  baseUrl: unchanged,
  modelListPath: '/models',
  createModel: ({ key: _, ...settings }, id) =>
    createOpenAICompatible({
      name: 'server',
      // Mistral always reports the usage, and rejects requests that ask for it.
      includeUsage: provider !== 'mistral',
      transformRequestBody: formatRequestFor(provider),
      ...settings,
    }).chatModel(id),
  requestOptions: (effort) =>
    effort ? { openaiCompatible: { reasoningEffort: effort } } : undefined,
});

/** Gemini has fields of its own for the reasoning effort, which differ between its versions. */
function geminiOptions(effort: string | undefined, model: string): Params['providerOptions'] {
  if (/gemini-(1|2\.0)|gemma/.test(model)) return {};
  const budgets: Record<string, number> = { low: 1024, medium: 8192, high: 24_576 };
  const isOlder = /gemini-2/.test(model);
  const effortConfig = isOlder
    ? { thinkingBudget: budgets[effort ?? ''] }
    : { thinkingLevel: effort };
  return { google: { thinkingConfig: { includeThoughts: true, ...(effort && effortConfig) } } };
}

const adapters: Record<ProtocolVariant, ProtocolAdapter> = {
  openai: createChatAdapter('openai'),
  deepseek: createChatAdapter('deepseek'),
  mistral: createChatAdapter('mistral'),
  // OpenAI's newest models reject tools in the Chat Completions protocol. With `store: false`
  // OpenAI keeps nothing: the encrypted reasoning is sent back with the next request.
  responses: {
    ...createChatAdapter('openai'),
    createModel: ({ key, ...settings }, id) =>
      createOpenAI({ apiKey: key, ...settings }).responses(id),
    requestOptions: (effort) => ({
      openai: { store: false, ...(effort && { reasoningEffort: effort }) },
    }),
    // Strict mode rejects the schemas of most services.
    adaptTool: () => ({ strict: false }),
  },
  // Anthropic's OpenAI-compatible API neither lists the models nor caches prompts, so its own
  // protocol is used. Cached input costs a tenth.
  anthropic: {
    authHeaders: (key) => ({ 'x-api-key': key, 'anthropic-version': '2023-06-01' }),
    baseUrl: unchanged,
    modelListPath: '/models?limit=1000',
    createModel: ({ key, ...settings }, id) => createAnthropic({ apiKey: key, ...settings })(id),
    requestOptions: (effort) => ({
      anthropic: { cacheControl: { type: 'ephemeral' }, ...(effort && { effort }) },
    }),
  },
  // Gemini's newest models reject conversations with tools in the OpenAI-compatible protocol.
  google: {
    authHeaders: (key) => ({ 'x-goog-api-key': key }),
    baseUrl: (url) => url.replace(/\/openai$/, ''),
    modelListPath: '/models?pageSize=1000',
    createModel: ({ key, ...settings }, id) =>
      createGoogleGenerativeAI({ apiKey: key, ...settings })(id),
    requestOptions: geminiOptions,
    adaptTool: ({ inputSchema }) => ({ inputSchema: toGeminiSchema(inputSchema) }),
  },
};

const variantsByHost: Record<string, ProtocolVariant> = {
  'api.anthropic.com': 'anthropic',
  'generativelanguage.googleapis.com': 'google',
  'api.openai.com': 'responses',
  'api.deepseek.com': 'deepseek',
  'api.mistral.ai': 'mistral',
};

type ServerAddress = Pick<ModelServerAccess, 'url' | 'protocol'>;

/** An address that the user entered has no protocol, so its host decides. */
const protocolVariantOf = ({ url, protocol }: ServerAddress): ProtocolVariant =>
  protocol ?? variantsByHost[new URL(url).hostname] ?? 'openai';

export const protocolAdapterFor = (access: ServerAddress): ProtocolAdapter =>
  adapters[protocolVariantOf(access)];

export function protocolOf(access: ServerAddress): Protocol {
  const variant = protocolVariantOf(access);
  return variant === 'anthropic' || variant === 'google' ? variant : 'openai';
}

/**
 * Whether PDF files can be sent. Hardly any server accepts them in the Chat Completions protocol.
 */
export const acceptsPdfs = (access: ServerAddress): boolean =>
  ['responses', 'anthropic', 'google'].includes(protocolVariantOf(access));

/** Reasoning effort in a form that is the same for all providers. `adaptRequest` translates it. */
export const effortOption = (effort: string | undefined) =>
  effort ? { tolva: { effort } } : undefined;

/**
 * Middleware that translates the options and tools of a request for the provider. The choice of
 * tools is never sent: "auto" is the default everywhere, and some servers refuse the field.
 */
export const adaptRequest = ({
  requestOptions,
  adaptTool,
}: ProtocolAdapter): LanguageModelMiddleware => ({
  specificationVersion: 'v3',
  async transformParams({ params: { toolChoice: _, ...params }, model }) {
    const { effort } = params.providerOptions?.tolva ?? {};
    const tools = params.tools?.map((one) =>
      one.type === 'function' ? { ...one, ...adaptTool?.(one) } : one,
    );
    const providerOptions = requestOptions(
      typeof effort === 'string' ? effort : undefined,
      model.modelId,
    );
    return { ...params, tools, providerOptions };
  },
});
