import { createOpenAICompatible } from '@ai-sdk/openai-compatible';
import { extractReasoningMiddleware, type LanguageModel, wrapLanguageModel } from 'ai';
import { isRecord } from '../http/input';
import { Refusal } from '../http/refusal';

export interface ModelOption {
  id: string;
  label: string;
  contextWindow?: number;
}

/** How a server is reached. It exists only for the length of one call. */
export interface Access {
  url: string;
  key?: string | undefined;
  headers?: Record<string, string>;
}

const ANSWER_WITHIN = 10_000;
const MAX_MODELS = 1000;
/** Servers list what they have; these cannot hold a conversation. */
const speechless = /embed|whisper|tts|dall-e|moderation|rerank|transcribe|image|speech|sora/i;

const addressOf = ({ url }: Access, path: string) => `${url.replace(/\/+$/, '')}${path}`;

const headersOf = ({ key, headers }: Access) => ({
  ...(key && { authorization: `Bearer ${key}` }),
  ...headers,
});

function readModel(value: unknown): ModelOption[] {
  if (!isRecord(value) || typeof value.id !== 'string' || value.id === '') return [];
  const { id, name, context_length: length, context_window: window, max_model_len: most } = value;
  const contextWindow = [length, window, most].find((size) => typeof size === 'number' && size > 0);
  return [
    {
      id,
      label: typeof name === 'string' && name ? name : id,
      ...(typeof contextWindow === 'number' && { contextWindow }),
    },
  ];
}

/** Asks a server for its models. One that answers, but keeps no list, has none. */
export async function listModels(access: Access, within = ANSWER_WITHIN): Promise<ModelOption[]> {
  let answer: Response;
  try {
    answer = await fetch(addressOf(access, '/models'), {
      headers: headersOf(access),
      signal: AbortSignal.timeout(within),
      redirect: 'error',
    });
  } catch {
    const text = 'Nothing answers at this address. Is the server running?';
    throw new Refusal(400, 'server_unreachable', text, 'url');
  }
  if (answer.status === 401 || answer.status === 403) {
    throw new Refusal(400, 'key_refused', 'The server does not accept this key.', 'key');
  }
  if (answer.status >= 500) {
    throw new Refusal(400, 'server_failed', 'The server answers, but has a problem of its own.');
  }
  const body: unknown = await answer.json().catch(() => null);
  const list = isRecord(body) && Array.isArray(body.data) ? body.data : [];
  const models = list.slice(0, MAX_MODELS).flatMap(readModel);
  const talking = models.filter(({ id }) => !speechless.test(id));
  return talking.length > 0 ? talking : models;
}

/** A model that can be asked. What it thinks inside its text is taken out of it. */
export function openModel(access: Access, id: string): LanguageModel {
  const server = createOpenAICompatible({
    name: 'server',
    baseURL: access.url.replace(/\/+$/, ''),
    headers: headersOf(access),
    includeUsage: true,
  });
  return wrapLanguageModel({
    model: server.chatModel(id),
    middleware: extractReasoningMiddleware({ tagName: 'think' }),
  });
}

const USUAL_WINDOW = 32_000;
/** What Ollama loads a model with unless it is told otherwise. What does not fit it drops silently. */
const OLLAMA_WINDOW = 4096;

/** How much a model really reads: its server may have loaded it with less than it can. */
export async function readWindow(url: string, { id, contextWindow }: ModelOption): Promise<number> {
  const { origin, port } = new URL(url);
  if (port !== '11434') return contextWindow ?? USUAL_WINDOW;
  try {
    const answer = await fetch(`${origin}/api/ps`, { signal: AbortSignal.timeout(1000) });
    const { models } = (await answer.json()) as { models: Record<string, unknown>[] };
    const size = models.find((one) => one.name === id || one.model === id)?.context_length;
    return typeof size === 'number' && size > 0 ? size : OLLAMA_WINDOW;
  } catch {
    return OLLAMA_WINDOW;
  }
}
