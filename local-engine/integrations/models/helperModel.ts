import { generateText } from 'ai';
import { ApiError } from '../../base/http/apiError';
import { isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readConfigGroup } from '../../workspaces/settings/storedConfig';
import { fetchFor, requireUrlAccess } from '../networkAccess';
import { readApiKey } from '../settings/config';
import { callService, readRecords } from './callService';
import { findHelperProvider, workersAiUrl } from './helperProviders';
import { createModel } from './modelServer';
import { recordUsage } from './modelUsage';

type UsageSource = Parameters<typeof recordUsage>[0];

interface HelperRequest {
  prompt: string;
  timeoutMs: number;
  /** The turn of a bot to which the usage is charged. Without a turn the usage is not recorded. */
  turn?: UsageSource;
}

/** Enough for the short prompts that the helper model gets. */
const CONTEXT_WINDOW = 8192;

export const hasHelperModel = (w: Workspace): boolean =>
  findHelperProvider(readConfigGroup(w, 'decider'), (name) => readApiKey(w, name) !== undefined) !==
  undefined;

/**
 * Asks the small, fast model that supports the bots. Returns an empty text if none is configured,
 * or if it fails or takes too long: callers must work without an answer.
 */
export async function askHelperModel(
  w: Workspace,
  { prompt, timeoutMs, turn }: HelperRequest,
): Promise<string> {
  const settings = readConfigGroup(w, 'decider');
  const provider = findHelperProvider(settings, (name) => readApiKey(w, name) !== undefined);
  if (!provider) return '';
  const { model, keyNames, needsKey } = provider;
  const url = needsKey ? (w.settings.testProviderUrl ?? provider.url) : provider.url;
  const [key] = keyNames.flatMap((name) => readApiKey(w, name) ?? []);
  try {
    await requireUrlAccess(w, { url });
    const { text, usage } = await generateText({
      model: createModel({ url, key, fetch: fetchFor(w) }, model, CONTEXT_WINDOW),
      prompt,
      maxRetries: 0,
      abortSignal: AbortSignal.timeout(timeoutMs),
    });
    if (turn) recordUsage(turn, { instanceId: String(settings.provider), model }, usage);
    return text.trim();
  } catch {
    return '';
  }
}

/** Small models that respond fast, the best first. */
const preferredModels = [/llama-3\.1-8b-instruct-fast/, /8b-instruct/, /instruct/];

/**
 * Checks a new Workers AI token and account ID at Cloudflare. Returns the configuration change
 * with a suitable model.
 */
export async function connectWorkersAi(
  w: Workspace,
  fields: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const { decider } = fields;
  if (!isRecord(decider) || !decider.workersAiToken) return fields;
  const account = String(decider.workersAiAccountId ?? '');
  if (!/^[0-9a-f]{32}$/i.test(account)) {
    const text = 'The account id has 32 characters.';
    throw new ApiError(400, 'bad_request', text, 'decider.workersAiAccountId');
  }
  const url = w.settings.testProviderUrl ?? workersAiUrl(account);
  const response = await callService(`${url}/models/search?task=Text%20Generation&per_page=100`, {
    headers: { authorization: `Bearer ${String(decider.workersAiToken)}` },
    timeoutMs: 15_000,
  });
  const names = (await readRecords(response, 'result')).map(({ name }) => String(name));
  const workersAiModel = preferredModels.flatMap(
    (name) => names.find((one) => name.test(one)) ?? [],
  )[0];
  if (!workersAiModel) throw new ApiError(400, 'server_failed', 'This account has no models.');
  const change = { ...decider, provider: 'workersai', enabled: true, workersAiModel };
  return { ...fields, decider: change };
}
