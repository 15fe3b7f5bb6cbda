import { asFields, asRecords } from '../../base/http/input';
import { scaleTimeout } from '../../base/scaleTimeout';
import { limitModelResponse } from './limitModelResponse';
import type { ModelOption, ModelServerAccess } from './modelServer';
import { nativeApiUrl } from './ollama';
import { protocolOf } from './protocols';

/**
 * Programs for local models whose own API says more about a model than their OpenAI-compatible
 * API.
 */
export type ServerSoftware = 'ollama' | 'lmstudio';

type Fields = Record<string, unknown>;

const TIMEOUT_MS = scaleTimeout(1000);

async function fetchFields(
  access: ModelServerAccess,
  path: string,
  body?: object,
): Promise<Fields> {
  const { url, key, headers, fetch: send = fetch } = access;
  try {
    const response = await send(nativeApiUrl(url) + path, {
      method: body ? 'POST' : 'GET',
      headers: { ...(key && { authorization: `Bearer ${key}` }), ...headers },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(TIMEOUT_MS),
      redirect: 'error',
    });
    const value: unknown = response.ok ? await limitModelResponse(response).json() : null;
    return asFields(value);
  } catch {
    return {};
  }
}

const asSize = (value: unknown): number | undefined =>
  typeof value === 'number' && value > 0 ? value : undefined;

export async function detectSoftware(
  access: ModelServerAccess,
): Promise<ServerSoftware | undefined> {
  if (protocolOf(access) !== 'openai') return undefined;
  const [ollama, lmStudio] = await Promise.all([
    fetchFields(access, '/api/version'),
    fetchFields(access, '/api/v0/models'),
  ]);
  if (typeof ollama.version === 'string') return 'ollama';
  const isLmStudio = asRecords(lmStudio.data).some((one) => asSize(one.max_context_length));
  return isLmStudio ? 'lmstudio' : undefined;
}

/** Context window with which local programs load a model by default. */
const DEFAULT_CONTEXT_WINDOW = 4096;
/**
 * Enough for a bot with its tools and a long conversation, and small enough for a home computer.
 */
const PREFERRED_CONTEXT_WINDOW = 16_384;

/**
 * A context window that the user configured for the model is used as it is. So is a larger one
 * that is already loaded.
 */
async function ollamaContextWindow(access: ModelServerAccess, model: string): Promise<number> {
  const [{ parameters, model_info: info }, { models }] = await Promise.all([
    fetchFields(access, '/api/show', { model }),
    fetchFields(access, '/api/ps'),
  ]);
  const [, configured] = /^num_ctx\s+(\d+)/m.exec(String(parameters ?? '')) ?? [];
  if (configured) return Number(configured);
  const facts = Object.entries(asFields(info));
  const maximum = asSize(facts.find(([name]) => name.endsWith('.context_length'))?.[1]);
  const loaded = asRecords(models).find((one) => one.name === model || one.model === model);
  return Math.min(
    Math.max(PREFERRED_CONTEXT_WINDOW, asSize(loaded?.context_length) ?? 0),
    maximum ?? PREFERRED_CONTEXT_WINDOW,
  );
}

/** Returns the context window with which a local program runs a model. */
export async function localContextWindow(
  access: ModelServerAccess,
  software: ServerSoftware,
  { id }: ModelOption,
): Promise<number> {
  if (software === 'ollama') return ollamaContextWindow(access, id);
  const { loaded_context_length: loaded } = await fetchFields(access, `/api/v0/models/${id}`);
  return asSize(loaded) ?? DEFAULT_CONTEXT_WINDOW;
}
