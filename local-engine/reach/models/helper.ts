import { generateText } from 'ai';
import { isRecord } from '../../base/http/input';
import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { readGroup } from '../../homes/settings/storedConfig';
import { fetchFor, needReachableIn } from '../neighbours';
import { openKey } from '../settings/config';
import { askService, readList } from './askService';
import { findRunner, workersAiUrl } from './helperRunners';
import { openModel } from './modelServer';
import { noteUsage } from './usage';

type Spender = Parameters<typeof noteUsage>[0];

interface Question {
  prompt: string;
  /** Milliseconds after which nobody waits any more. */
  within: number;
  /** The turn that it helps, if there is one. */
  turn?: Spender;
}

/** Its questions are short. */
const ROOM = 8192;

export const hasHelper = (w: Workspace): boolean =>
  findRunner(readGroup(w, 'decider'), (name) => openKey(w, name) !== undefined) !== undefined;

/** Asks the fast model beside the bots. No helper, or one that is too slow, says nothing: whoever asks
 * goes on without it. */
export async function askHelper(w: Workspace, { prompt, within, turn }: Question): Promise<string> {
  const settings = readGroup(w, 'decider');
  const runner = findRunner(settings, (name) => openKey(w, name) !== undefined);
  if (!runner) return '';
  const { model, keys, needsKey } = runner;
  const url = needsKey ? (w.settings.makersUrl ?? runner.url) : runner.url;
  const [key] = keys.flatMap((name) => openKey(w, name) ?? []);
  try {
    await needReachableIn(w, { url });
    const { text, usage } = await generateText({
      model: openModel({ url, key, fetch: fetchFor(w) }, model, ROOM),
      prompt,
      maxRetries: 0,
      abortSignal: AbortSignal.timeout(within),
    });
    if (turn) noteUsage(turn, { instanceId: String(settings.provider), model }, usage);
    return text.trim();
  } catch {
    return '';
  }
}

/** Small models that answer at once, the best first. */
const wanted = [/llama-3\.1-8b-instruct-fast/, /8b-instruct/, /instruct/];

/** Connects Workers AI when its pair of token and account comes, once Cloudflare has accepted it. */
export async function connectWorkersAi(
  w: Workspace,
  fields: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const { decider } = fields;
  if (!isRecord(decider) || !decider.workersAiToken) return fields;
  const account = String(decider.workersAiAccountId ?? '');
  if (!/^[0-9a-f]{32}$/i.test(account)) {
    const text = 'The account id has 32 characters.';
    throw new Refusal(400, 'bad_request', text, 'decider.workersAiAccountId');
  }
  const url = w.settings.makersUrl ?? workersAiUrl(account);
  const answer = await askService(`${url}/models/search?task=Text%20Generation&per_page=100`, {
    headers: { authorization: `Bearer ${String(decider.workersAiToken)}` },
    within: 15_000,
  });
  const names = (await readList(answer, 'result')).map(({ name }) => String(name));
  const workersAiModel = wanted.flatMap((name) => names.find((one) => name.test(one)) ?? [])[0];
  if (!workersAiModel) throw new Refusal(400, 'server_failed', 'This account has no models.');
  const change = { ...decider, provider: 'workersai', enabled: true, workersAiModel };
  return { ...fields, decider: change };
}
