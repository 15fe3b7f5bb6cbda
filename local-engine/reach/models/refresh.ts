import { Refusal } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { needReachable } from '../neighbours';
import { findSoftware } from './localWindow';
import { type Access, isAboutKey, keyRefused, listModels, tryKey } from './modelServer';
import { practiceInstance } from './practice';
import {
  accessTo,
  defaultModelOf,
  findProvider,
  listProviders,
  type Provider,
  refusedKeyText,
  store,
} from './providers';
import { noteKey, tryModel } from './refusedKeys';

/** What a server of the user's own says of itself. */
export async function askOwnServer(access: Access, within?: number) {
  const models = await listModels(access, within);
  return { models, software: await findSoftware(access) };
}

/** Asks a server again for its models and remembers what it said. */
export async function refreshProvider(w: Workspace, id: string, within?: number): Promise<void> {
  if (id === practiceInstance.instanceId) return;
  const provider = findProvider(w, id);
  if (provider.kind === 'local') return w.localServers.look(true);
  if (provider.isDisconnected) {
    const text = 'It is disconnected. Connect it again with its address.';
    throw new Refusal(409, 'server_disconnected', text);
  }
  const access = accessTo(w, provider);
  // Its maker may be out of reach too, but that is not what is missing.
  if (provider.kind === 'maker' && !provider.hasKey) throw keyRefused(access);
  await needReachable(w, new URL(access.url).hostname);
  try {
    const answer =
      provider.kind === 'own'
        ? await askOwnServer(access, within)
        : { models: await listModels(access, within) };
    // It may have been removed meanwhile.
    if (findProvider(w, id).url !== provider.url) return;
    const listedAt = provider.kind === 'maker' ? w.clock.now() : undefined;
    store(w, id, { ...answer, problem: undefined, listedAt });
  } catch (error) {
    if (error instanceof Refusal) {
      store(w, id, { problem: isAboutKey(error) ? refusedKeyText(provider) : error.message });
    }
    throw error;
  }
}

/** Whether the key is known to be taken. Most makers show their list only to who has one. */
async function tryAccess(w: Workspace, provider: Provider): Promise<boolean> {
  const { kind, keyPath, isRefused } = provider;
  const access = accessTo(w, provider);
  if (keyPath) return tryKey(access, keyPath).then(({ ok }) => ok);
  return (kind === 'maker' && !isRefused) || tryModel(access, defaultModelOf(provider));
}

/** The same, and whether the key is taken where the list does not tell. */
export async function checkProvider(w: Workspace, id: string): Promise<void> {
  await refreshProvider(w, id);
  const provider = listProviders(w).find((one) => one.id === id);
  if (!provider || provider.kind === 'local') return;
  try {
    if (await tryAccess(w, provider)) noteKey(w, id, false);
  } catch (error) {
    if (isAboutKey(error)) noteKey(w, id, true);
    throw error;
  }
}

const HASTE = 3000;
const DAY = 24 * 3600_000;

/** Asks again whatever may have changed since: the user's own servers, those that failed, and once a day
 * the makers, who bring new models. */
export async function refreshAll(w: Workspace): Promise<void> {
  const isOld = ({ problem, listedAt = 0 }: Provider) =>
    problem !== undefined || w.clock.now() - listedAt > DAY;
  const asked = listProviders(w).filter((one) =>
    one.kind === 'own' ? !one.isDisconnected : one.hasKey && isOld(one),
  );
  const refresh = ({ id, kind, problem }: Provider) =>
    refreshProvider(w, id, HASTE).catch((error) => {
      // The models of a maker are known. That it is slow for once is no reason to give it up.
      if (kind === 'maker' && !problem && !isAboutKey(error)) store(w, id, { problem });
    });
  await Promise.all([w.localServers.look(true), ...asked.map(refresh)]);
}
