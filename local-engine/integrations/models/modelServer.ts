import { extractReasoningMiddleware, type LanguageModel, wrapLanguageModel } from 'ai';
import type { ModelOption as KnownModel } from '../../../src/engine/records/providerTypes';
import { ApiError } from '../../base/http/apiError';
import { asFields, type Fields, isRecord } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import { limitModelResponse } from './limitModelResponse';
import { localContextWindow, type ServerSoftware } from './localContextWindow';
import { readEfforts } from './modelEfforts';
import { isPageType, WEB_PAGE_TEXT } from './modelErrors';
import { createOllamaFetch } from './ollama';
import { pauseBetweenParts } from './pauseBetweenParts';
import { type Price, readPrice } from './prices';
import { adaptRequest, type ProtocolVariant, protocolAdapterFor } from './protocols';
import { readRefusalInStream } from './refusalInStream';
import { replaceBrokenCharacters } from './replaceBrokenCharacters';
import { type ResponseTimeouts, withTimeouts } from './responseTimeouts';
import { separateUnmarkedReasoning } from './unmarkedReasoning';

/** What a model may support besides text. */
export type ModelAbility = 'effort' | 'tools' | 'pictures' | 'pdfs' | 'system';

export interface ModelOption extends KnownModel {
  /** Price in the model list of its server. */
  price?: Price;
  /** What the model does not support, according to its server. */
  lacks?: ModelAbility[];
}

/**
 * Address and credentials of a model server. They include the decrypted key, so the object is
 * created for a single call and never stored.
 */
export interface ModelServerAccess {
  url: string;
  key?: string | undefined;
  headers?: Record<string, string>;
  protocol?: ProtocolVariant | undefined;
  software?: ServerSoftware | undefined;
  /** `fetchFor(w)` if a user entered the address. If absent, the global `fetch` is used. */
  fetch?: typeof fetch;
}

const TIMEOUT_MS = scaleTimeout(10_000);
const MAX_MODELS = 1000;
const nonChatModelPattern =
  /embed|whisper|tts|dall-e|moderation|rerank|transcribe|image|speech|sora|realtime|audio|davinci|babbage|turbo-instruct|guard|\bveo/i;
/** Model lists also contain models for speech, images or embeddings. */
export const isChatModel = (model: string): boolean => !nonChatModelPattern.test(model);

const baseUrlOf = (access: ModelServerAccess) =>
  protocolAdapterFor(access).baseUrl(access.url.replace(/\/+$/, ''));

const headersOf = (access: ModelServerAccess): Record<string, string> => ({
  ...(access.key && protocolAdapterFor(access).authHeaders(access.key)),
  ...access.headers,
});

/** Redirects fail, because they could carry the API key to another host. */
const fetchWithoutRedirects =
  ({ fetch: send = fetch }: ModelServerAccess): typeof fetch =>
  async (address, init) =>
    limitModelResponse(await send(address, { ...init, redirect: 'error' }));

const contextWindowFields = [
  'context_length',
  'context_window',
  'max_model_len',
  'max_context_length',
  'max_input_tokens',
  'inputTokenLimit',
];

/**
 * Reads what a model does not support from the lists of OpenRouter, Mistral and Anthropic. A
 * missing field says nothing, so only an explicit "no" counts.
 */
function readMissingAbilities({ architecture, capabilities }: Fields): ModelAbility[] {
  const { input_modalities: senses } = asFields(architecture);
  const { function_calling, vision, image_input, pdf_input } = asFields(capabilities);
  const isOff = (one: unknown) => one === false || asFields(one).supported === false;
  const isBlind = Array.isArray(senses) && !senses.includes('image');
  const lacks: [ModelAbility, boolean][] = [
    ['tools', isOff(function_calling)],
    ['pictures', isBlind || isOff(vision) || isOff(image_input)],
    ['pdfs', isOff(pdf_input)],
  ];
  return lacks.flatMap(([ability, isLacking]) => (isLacking ? ability : []));
}

/** Reads an entry of a model list, in the formats of all servers. */
function readModel(value: unknown): ModelOption[] {
  if (!isRecord(value)) return [];
  const { name, display_name: title = value.displayName, supportedGenerationMethods: uses } = value;
  const id = value.id ?? (typeof name === 'string' ? name.replace(/^models\//, '') : undefined);
  if (typeof id !== 'string' || id === '') return [];
  if (Array.isArray(uses) && !uses.includes('generateContent')) return [];
  if (asFields(value.capabilities).completion_chat === false) return [];
  const label = [title, name].find((text) => typeof text === 'string' && text !== '');
  const contextWindow = contextWindowFields
    .map((size) => value[size])
    .find((size) => typeof size === 'number' && size > 0);
  const efforts = readEfforts(value);
  const price = readPrice(value.pricing);
  const lacks = readMissingAbilities(value);
  return [
    {
      id,
      label: typeof label === 'string' ? label : id,
      ...(typeof contextWindow === 'number' && { contextWindow }),
      ...(efforts && { efforts }),
      ...(price && { price }),
      ...(lacks.length > 0 && { lacks }),
    },
  ];
}

const createdAtOf = (value: unknown): number => (isRecord(value) && Number(value.created)) || 0;

export const createKeyError = ({ key }: ModelServerAccess): ApiError =>
  key
    ? new ApiError(400, 'key_refused', 'The server does not accept this key.', 'key')
    : new ApiError(400, 'key_missing', 'This server needs a key.', 'key');

export const isKeyError = (error: unknown): boolean =>
  error instanceof ApiError && error.field === 'key';

async function sendRequest(
  access: ModelServerAccess,
  path: string,
  timeoutMs: number,
): Promise<Response> {
  let response: Response;
  try {
    response = await fetchWithoutRedirects(access)(baseUrlOf(access) + path, {
      headers: headersOf(access),
      signal: AbortSignal.timeout(timeoutMs),
    });
  } catch {
    const text = 'Nothing answers at this address. Is the server running?';
    throw new ApiError(400, 'server_unreachable', text, 'url');
  }
  const { status, headers } = response;
  if (status === 403 && isPageType(headers.get('content-type'))) {
    throw new ApiError(400, 'server_failed', WEB_PAGE_TEXT);
  }
  const isUnauthorized = status === 401 || status === 403;
  // Some providers respond to a wrong key with status 400.
  if (isUnauthorized || (status === 400 && /api.?key/i.test(await response.clone().text()))) {
    throw createKeyError(access);
  }
  if (status >= 500) {
    throw new ApiError(400, 'server_failed', 'The server answers, but is having problems.');
  }
  return response;
}

/** Returns the models of a server, the newest first. A server without a model list returns none. */
export async function listModels(
  access: ModelServerAccess,
  timeoutMs = TIMEOUT_MS,
): Promise<ModelOption[]> {
  const response = await sendRequest(access, protocolAdapterFor(access).modelListPath, timeoutMs);
  const body: unknown = await response.json().catch(() => null);
  const { data, models: named } = asFields(body);
  const list: unknown[] = [data, named].find(Array.isArray) ?? [];
  const models = list
    .toSorted((one, other) => createdAtOf(other) - createdAtOf(one))
    .slice(0, MAX_MODELS)
    .flatMap(readModel);
  const chatModels = models.filter(({ id }) => isChatModel(id));
  return chatModels.length > 0 ? chatModels : models;
}

/** Checks a key at a provider whose model list is public. */
export const checkKey = (access: ModelServerAccess, path: string): Promise<Response> =>
  sendRequest(access, path, TIMEOUT_MS);

/**
 * Creates a model for the AI SDK. Reasoning that the model writes into its text is separated from
 * it.
 */
export function createModel(
  access: ModelServerAccess,
  id: string,
  contextWindow: number,
  timeouts?: ResponseTimeouts,
): LanguageModel {
  const adapter = protocolAdapterFor(access);
  const { url, key = '', software } = access;
  const send = fetchWithoutRedirects(access);
  const fetchModel = software === 'ollama' ? createOllamaFetch(url, contextWindow, send) : send;
  const model = adapter.createModel(
    {
      baseURL: baseUrlOf(access),
      key,
      headers: headersOf(access),
      fetch: timeouts ? withTimeouts(fetchModel, timeouts) : fetchModel,
    },
    id,
  );
  return wrapLanguageModel({
    model,
    middleware: [
      // The first one reads the result of the others.
      pauseBetweenParts,
      readRefusalInStream,
      adaptRequest(adapter),
      replaceBrokenCharacters,
      separateUnmarkedReasoning,
      extractReasoningMiddleware({ tagName: 'think' }),
    ],
  });
}

const DEFAULT_CONTEXT_WINDOW = 32_000;

/**
 * Returns the context window that is available: a local server may load a model with less than
 * its maximum.
 */
export const readContextWindow = async (
  access: ModelServerAccess,
  option: ModelOption,
): Promise<number> =>
  access.software
    ? localContextWindow(access, access.software, option)
    : (option.contextWindow ?? DEFAULT_CONTEXT_WINDOW);
