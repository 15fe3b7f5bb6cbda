/*
 * Works out which services are ready from the names of stored keys, and drops a key when its
 * server moves. describeServices turns those names into one lookup that the helpers share, so none
 * of them is handed a key. forgetMovedKeys compares the change with the stored groups, so it has
 * to run before the one is laid over the other.
 */
import { asFields } from '../../base/http/input';
import type { Workspace } from '../../context';
import { deleteSecret, listSecrets } from '../../homes/safe/secrets';
import { describeHelper } from '../models/helperRunners';
import { describeVoices } from '../models/voices/services';
import { describeLive } from '../voice/liveSettings';

type Group = Record<string, unknown>;

/** What works of the services for voices, pictures, films and small decisions. */
export function describeServices(w: Workspace, config: Group): Group {
  const keys = new Set(listSecrets(w, 'config').map(({ name }) => name));
  const hasKey = (name: string) => keys.has(name);
  const tts = asFields(config.tts);
  const image = asFields(config.imageGen);
  const live = asFields(config.live);
  const connections: Group = {
    openaiConfigured: hasKey('imageGen.key'),
    geminiConfigured: hasKey('imageGen.geminiKey'),
    customKeyConfigured: hasKey('imageGen.customApiKey'),
    xaiConfigured: hasKey('xai.key'),
  };
  // An address of the user's own is enough here without a key, while customApiKey alone is not.
  const hasPainter =
    Boolean(image.customUrl) ||
    ['imageGen.key', 'openai.key', 'imageGen.geminiKey', 'xai.key'].some(hasKey);
  return {
    tts: { ...tts, ...describeVoices(tts, hasKey) },
    live: { ...live, ...describeLive(live, hasKey) },
    decider: describeHelper(asFields(config.decider), hasKey),
    imageGen: { ...image, ...connections, ready: hasPainter, auto: !image.primary },
    videoGen: { ...asFields(config.videoGen), ready: hasKey('imageGen.geminiKey') },
  };
}

/** Keys for servers of the user's own, with the address that each belongs to. */
const keysOfPlaces = [
  ['imageGen', 'customUrl', 'customApiKey'],
  ['decider', 'customBaseUrl', 'customKey'],
  ['live', 'azureEndpoint', 'azureKey'],
  ['live', 'customEndpoint', 'customKey'],
] as const;

/**
 * Null stands for a missing or unreadable address, so two of those count as the same place.
 */
const siteOf = (url: unknown) =>
  typeof url === 'string' && URL.canParse(url) ? new URL(url).origin : null;

/** A new address must not receive the key of the old one. */
export function forgetMovedKeys(w: Workspace, stored: Group, change: Group): void {
  for (const [group, address, key] of keysOfPlaces) {
    const fields = asFields(change[group]);
    const isMoved = siteOf(fields[address]) !== siteOf(asFields(stored[group])[address]);
    // An address left out of the change keeps its key, and so does a new path on the same origin;
    // another port loses it. A key sent along with the address also prevents the deletion.
    if (!(address in fields) || !isMoved || fields[key]) continue;
    const secret = listSecrets(w, 'config').find(({ name }) => name === `${group}.${key}`);
    if (secret) deleteSecret(w, 'config', secret.id);
  }
}
