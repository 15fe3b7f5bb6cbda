import { ApiError } from '../../base/http/apiError';
import type { Workspace } from '../../context';
import { requireHostAccess } from '../networkAccess';
import { checkKeyWithModel, saveKeyState } from './keyChecks';
import { detectSoftware } from './localContextWindow';
import {
  checkKey,
  createKeyError,
  isKeyError,
  listModels,
  type ModelServerAccess,
} from './modelServer';
import { practiceInstance } from './practice';
import {
  defaultModelOf,
  findProvider,
  listProviders,
  modelServerAccess,
  type Provider,
  refusedKeyText,
  saveProvider,
} from './providers';

/** Returns the models and the software of a server. */
export async function inspectServer(access: ModelServerAccess, timeoutMs?: number) {
  const models = await listModels(access, timeoutMs);
  return { models, software: await detectSoftware(access) };
}

/** Requests the models of a provider again and stores the result. */
export async function refreshProvider(w: Workspace, id: string, timeoutMs?: number): Promise<void> {
  if (id === practiceInstance.instanceId) return;
  const provider = findProvider(w, id);
  if (provider.kind === 'local') return w.localServers.refresh(true);
  if (provider.isDisconnected) {
    const text = 'It is disconnected. Connect it again with its address.';
    throw new ApiError(409, 'server_disconnected', text);
  }
  const access = modelServerAccess(w, provider);
  // The missing key is reported first, even if the provider cannot be reached either.
  if (provider.kind === 'maker' && !provider.hasKey) throw createKeyError(access);
  await requireHostAccess(w, new URL(access.url).hostname);
  try {
    const changes =
      provider.kind === 'own'
        ? await inspectServer(access, timeoutMs)
        : { models: await listModels(access, timeoutMs) };
    // The provider may have been removed or moved during the request.
    if (findProvider(w, id).url !== provider.url) return;
    const listedAt = provider.kind === 'maker' ? w.clock.now() : undefined;
    saveProvider(w, id, { ...changes, problem: undefined, listedAt });
  } catch (error) {
    if (error instanceof ApiError) {
      saveProvider(w, id, {
        problem: isKeyError(error) ? refusedKeyText(provider) : error.message,
      });
    }
    throw error;
  }
}

/**
 * Checks the API key. Most providers show their model list only with a valid key, so it needs no
 * further request there.
 */
async function isKeyAccepted(w: Workspace, provider: Provider): Promise<boolean> {
  const { kind, keyPath, isRefused } = provider;
  const access = modelServerAccess(w, provider);
  if (keyPath) return checkKey(access, keyPath).then(({ ok }) => ok);
  return (kind === 'maker' && !isRefused) || checkKeyWithModel(access, defaultModelOf(provider));
}

/** Refreshes a provider, and also checks its key if the model list is public. */
export async function checkProvider(w: Workspace, id: string): Promise<void> {
  await refreshProvider(w, id);
  const provider = listProviders(w).find((one) => one.id === id);
  if (!provider || provider.kind === 'local') return;
  try {
    if (await isKeyAccepted(w, provider)) saveKeyState(w, id, false);
  } catch (error) {
    if (isKeyError(error)) saveKeyState(w, id, true);
    throw error;
  }
}

const QUICK_TIMEOUT_MS = 3000;
const DAY = 24 * 3600_000;

/**
 * Refreshes what may have changed: the user's own servers, providers with a problem and, once a
 * day, all API providers, which add new models.
 */
export async function refreshAll(w: Workspace): Promise<void> {
  const isOld = ({ problem, listedAt = 0 }: Provider) =>
    problem !== undefined || w.clock.now() - listedAt > DAY;
  const outdated = listProviders(w).filter((one) =>
    one.kind === 'own' ? !one.isDisconnected : one.hasKey && isOld(one),
  );
  const refresh = ({ id, kind, problem }: Provider) =>
    refreshProvider(w, id, QUICK_TIMEOUT_MS).catch((error) => {
      // The models of an API provider are already known, so one slow response does not make it
      // unavailable.
      if (kind === 'maker' && !problem && !isKeyError(error)) saveProvider(w, id, { problem });
    });
  await Promise.all([w.localServers.refresh(true), ...outdated.map(refresh)]);
}
