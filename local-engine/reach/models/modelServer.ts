import { extractReasoningMiddleware, type LanguageModel, wrapLanguageModel } from 'ai';
import type { ModelOption as KnownModel } from '../../../src/engine/records/providerTypes';
import { asFields, type Fields, isRecord } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import { readEfforts } from './levels';
import { localWindow, type Software } from './localWindow';
import { askOllama } from './ollama';
import { type Patience, withPatience } from './patience';
import { type Price, readPrice } from './prices';
import { inOwnWords, type Manner, speakWith } from './protocols';
import { unmarkedThought } from './unmarkedThought';
import { wholeCharacters } from './wholeCharacters';
import { withinReason } from './withinReason';

/** What a model may take beside words. */
export type Ability = 'effort' | 'tools' | 'pictures' | 'pdfs';

export interface ModelOption extends KnownModel {
  /** What its server says that it costs. */
  price?: Price;
  /** What it does not take, as its server says. */
  lacks?: Ability[];
}

/** How a server is reached. It exists only for the length of one call. */
export interface Access {
  url: string;
  key?: string | undefined;
  headers?: Record<string, string>;
  protocol?: Manner | undefined;
  software?: Software | undefined;
  /** By what it is asked; absent for the usual way. */
  fetch?: typeof fetch;
}

const ANSWER_WITHIN = patient(10_000);
const MAX_MODELS = 1000;
const speechless =
  /embed|whisper|tts|dall-e|moderation|rerank|transcribe|image|speech|sora|realtime|audio|davinci|babbage|turbo-instruct|guard|\bveo/i;
/** Servers list what they have; some of it cannot hold a conversation. */
export const canTalk = (model: string): boolean => !speechless.test(model);

const baseOf = (access: Access) => speakWith(access).base(access.url.replace(/\/+$/, ''));

const headersOf = (access: Access): Record<string, string> => ({
  ...(access.key && speakWith(access).sign(access.key)),
  ...access.headers,
});

/** A redirect could carry the key to somebody else. */
const fetchAt =
  ({ fetch: send = fetch }: Access): typeof fetch =>
  async (address, init) =>
    withinReason(await send(address, { ...init, redirect: 'error' }));

const sizes = [
  'context_length',
  'context_window',
  'max_model_len',
  'max_context_length',
  'max_input_tokens',
  'inputTokenLimit',
];

/** What the lists of OpenRouter, Mistral and Anthropic say that a model does not take. Only a plain no
 * counts: a model would lose its tools for a word that is missing. */
function readLacks({ architecture, capabilities }: Fields): Ability[] {
  const { input_modalities: senses } = asFields(architecture);
  const { function_calling, vision, image_input, pdf_input } = asFields(capabilities);
  const isOff = (one: unknown) => one === false || asFields(one).supported === false;
  const isBlind = Array.isArray(senses) && !senses.includes('image');
  const lacks: [Ability, boolean][] = [
    ['tools', isOff(function_calling)],
    ['pictures', isBlind || isOff(vision) || isOff(image_input)],
    ['pdfs', isOff(pdf_input)],
  ];
  return lacks.flatMap(([ability, isLacking]) => (isLacking ? ability : []));
}

/** Reads an entry of any of the lists that servers keep. */
function readModel(value: unknown): ModelOption[] {
  if (!isRecord(value)) return [];
  const { name, display_name: title = value.displayName, supportedGenerationMethods: uses } = value;
  const id = value.id ?? (typeof name === 'string' ? name.replace(/^models\//, '') : undefined);
  if (typeof id !== 'string' || id === '') return [];
  if (Array.isArray(uses) && !uses.includes('generateContent')) return [];
  if (asFields(value.capabilities).completion_chat === false) return [];
  const label = [title, name].find((text) => typeof text === 'string' && text !== '');
  const contextWindow = sizes
    .map((size) => value[size])
    .find((size) => typeof size === 'number' && size > 0);
  const efforts = readEfforts(value);
  const price = readPrice(value.pricing);
  const lacks = readLacks(value);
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

const ageOf = (value: unknown): number => (isRecord(value) && Number(value.created)) || 0;

export const keyRefused = ({ key }: Access): Refusal =>
  key
    ? new Refusal(400, 'key_refused', 'The server does not accept this key.', 'key')
    : new Refusal(400, 'key_missing', 'This server needs a key.', 'key');

export const isAboutKey = (error: unknown): boolean =>
  error instanceof Refusal && error.field === 'key';

async function ask(access: Access, path: string, within: number): Promise<Response> {
  let answer: Response;
  try {
    answer = await fetchAt(access)(baseOf(access) + path, {
      headers: headersOf(access),
      signal: AbortSignal.timeout(within),
    });
  } catch {
    const text = 'Nothing answers at this address. Is the server running?';
    throw new Refusal(400, 'server_unreachable', text, 'url');
  }
  const { status } = answer;
  const isAboutKey = status === 401 || status === 403;
  // Some makers call a wrong key a bad request.
  if (isAboutKey || (status === 400 && /api.?key/i.test(await answer.clone().text()))) {
    throw keyRefused(access);
  }
  if (status >= 500) {
    throw new Refusal(400, 'server_failed', 'The server answers, but has a problem of its own.');
  }
  return answer;
}

/** Asks a server for its models, the newest first. One that answers, but keeps no list, has none. */
export async function listModels(access: Access, within = ANSWER_WITHIN): Promise<ModelOption[]> {
  const answer = await ask(access, speakWith(access).list, within);
  const body: unknown = await answer.json().catch(() => null);
  const { data, models: named } = asFields(body);
  const list: unknown[] = [data, named].find(Array.isArray) ?? [];
  const models = list
    .toSorted((one, other) => ageOf(other) - ageOf(one))
    .slice(0, MAX_MODELS)
    .flatMap(readModel);
  const talking = models.filter(({ id }) => canTalk(id));
  return talking.length > 0 ? talking : models;
}

/** Tries a key where the list of models is open to everybody. */
export const tryKey = (access: Access, path: string): Promise<Response> =>
  ask(access, path, ANSWER_WITHIN);

/** A model that can be asked. What it thinks inside its text is taken out of it. */
export function openModel(
  access: Access,
  id: string,
  contextWindow: number,
  patience?: Patience,
): LanguageModel {
  const spoken = speakWith(access);
  const { url, key = '', software } = access;
  const send = fetchAt(access);
  const ask = software === 'ollama' ? askOllama(url, contextWindow, send) : send;
  const model = spoken.open(
    {
      baseURL: baseOf(access),
      key,
      headers: headersOf(access),
      fetch: patience ? withPatience(ask, patience) : ask,
    },
    id,
  );
  return wrapLanguageModel({
    model,
    middleware: [
      inOwnWords(spoken),
      wholeCharacters,
      unmarkedThought,
      extractReasoningMiddleware({ tagName: 'think' }),
    ],
  });
}

const USUAL_WINDOW = 32_000;

/** How much a model really reads: its server may have loaded it with less than it can. */
export const readWindow = async (access: Access, option: ModelOption): Promise<number> =>
  access.software
    ? localWindow(access, access.software, option)
    : (option.contextWindow ?? USUAL_WINDOW);
