import { asFields, recordsIn } from '../../base/http/input';
import { patient } from '../../base/patience';
import type { Access, ModelOption } from './modelServer';
import { ownAddress } from './ollama';
import { protocolOf } from './protocols';
import { withinReason } from './withinReason';

/** Programs that say more through calls of their own than through the common protocol. */
export type Software = 'ollama' | 'lmstudio';

type Fields = Record<string, unknown>;

const ANSWER_WITHIN = patient(1000);

async function ask(access: Access, path: string, body?: object): Promise<Fields> {
  const { url, key, headers, fetch: send = fetch } = access;
  try {
    const answer = await send(ownAddress(url) + path, {
      method: body ? 'POST' : 'GET',
      headers: { ...(key && { authorization: `Bearer ${key}` }), ...headers },
      body: body && JSON.stringify(body),
      signal: AbortSignal.timeout(ANSWER_WITHIN),
      redirect: 'error',
    });
    const value: unknown = answer.ok ? await withinReason(answer).json() : null;
    return asFields(value);
  } catch {
    return {};
  }
}

const sizeOf = (value: unknown): number | undefined =>
  typeof value === 'number' && value > 0 ? value : undefined;

export async function findSoftware(access: Access): Promise<Software | undefined> {
  if (protocolOf(access) !== 'openai') return undefined;
  const [ollama, lmStudio] = await Promise.all([
    ask(access, '/api/version'),
    ask(access, '/api/v0/models'),
  ]);
  if (typeof ollama.version === 'string') return 'ollama';
  const isLmStudio = recordsIn(lmStudio.data).some((one) => sizeOf(one.max_context_length));
  return isLmStudio ? 'lmstudio' : undefined;
}

/** What a local program loads a model with unless it is told otherwise. */
const LOADED_WITH = 4096;
/** Enough for a bot with its tools and a good talk, and little enough for a home computer. */
const WANTED = 16_384;

/** A window that the model's owner has set holds. A larger one that is loaded is used as it is. */
async function ollamaWindow(access: Access, model: string): Promise<number> {
  const [{ parameters, model_info: info }, { models }] = await Promise.all([
    ask(access, '/api/show', { model }),
    ask(access, '/api/ps'),
  ]);
  const [, set] = /^num_ctx\s+(\d+)/m.exec(String(parameters ?? '')) ?? [];
  if (set) return Number(set);
  const facts = Object.entries(asFields(info));
  const most = sizeOf(facts.find(([name]) => name.endsWith('.context_length'))?.[1]);
  const loaded = recordsIn(models).find((one) => one.name === model || one.model === model);
  return Math.min(Math.max(WANTED, sizeOf(loaded?.context_length) ?? 0), most ?? WANTED);
}

/** How much of a conversation a local program lets its model read. */
export async function localWindow(
  access: Access,
  software: Software,
  { id }: ModelOption,
): Promise<number> {
  if (software === 'ollama') return ollamaWindow(access, id);
  const { loaded_context_length: loaded } = await ask(access, `/api/v0/models/${id}`);
  return sizeOf(loaded) ?? LOADED_WITH;
}
