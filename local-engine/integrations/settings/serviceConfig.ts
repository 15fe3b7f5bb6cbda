import { asFields } from '../../base/http/input';
import type { Workspace } from '../../context';
import { deleteSecret, listSecrets } from '../../workspaces/vault/secrets';
import { describeHelperModel } from '../models/helperProviders';
import { describeVoices } from '../models/textToSpeech/voiceServices';
import { describeLiveSettings } from '../voice/liveSettings';

type Group = Record<string, unknown>;

/** Describes which services for voices, images, videos and the helper model are ready. */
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
  const hasImageService =
    Boolean(image.customUrl) ||
    ['imageGen.key', 'openai.key', 'imageGen.geminiKey', 'xai.key'].some(hasKey);
  return {
    tts: { ...tts, ...describeVoices(tts, hasKey) },
    live: { ...live, ...describeLiveSettings(live, hasKey) },
    decider: describeHelperModel(asFields(config.decider), hasKey),
    imageGen: { ...image, ...connections, ready: hasImageService, auto: !image.primary },
    videoGen: { ...asFields(config.videoGen), ready: hasKey('imageGen.geminiKey') },
  };
}

/** Keys for servers of the user's own, each with the field of its address: group, address, key. */
const keysWithAddress = [
  ['imageGen', 'customUrl', 'customApiKey'],
  ['decider', 'customBaseUrl', 'customKey'],
  ['live', 'azureEndpoint', 'azureKey'],
  ['live', 'customEndpoint', 'customKey'],
] as const;

const originOf = (url: unknown) =>
  typeof url === 'string' && URL.canParse(url) ? new URL(url).origin : null;

/**
 * When the address of a server changes, its key is deleted, so that no other server receives it.
 */
export function deleteKeysOfChangedAddresses(w: Workspace, stored: Group, change: Group): void {
  for (const [group, address, key] of keysWithAddress) {
    const fields = asFields(change[group]);
    const isMoved = originOf(fields[address]) !== originOf(asFields(stored[group])[address]);
    if (!(address in fields) || !isMoved || fields[key]) continue;
    const secret = listSecrets(w, 'config').find(({ name }) => name === `${group}.${key}`);
    if (secret) deleteSecret(w, 'config', secret.id);
  }
}
