import { BadInput } from '../../base/http/apiError';
import { Input, isRecord } from '../../base/http/input';
import type { Workspace } from '../../context';
import {
  type ConfigGroup,
  checkConfig,
  configDefaults,
  getConfigGroup,
  readStoredConfig,
  type StoredConfig,
} from '../../workspaces/settings/storedConfig';
import {
  decryptSecret,
  deleteSecret,
  findSecret,
  listSecrets,
  saveSecret,
} from '../../workspaces/vault/secrets';
import { assignLiveKey } from '../voice/liveSettings';
import { describeBrowserConfig, mergeBrowserConfig } from './browserConfig';
import { deleteKeysOfChangedAddresses, describeServices } from './serviceConfig';

/** For each account. Every request for the settings reads the names of all keys. */
const MAX_KEYS = 300;

const SECRET_FIELD = /(^|[a-z])(key|token|secret|password)$/i;

/** The client expects some keys under other names, in the group `savedKeys`. */
const savedKeyNames: Record<string, string> = {
  'live.key': 'openaiLiveKey',
  'live.azureKey': 'azureOpenAIKey',
  'tts.azureKey': 'azureSpeechKey',
  'tts.fishKey': 'fishAudioKey',
  'tts.geminiKey': 'geminiTtsKey',
  'tts.key': 'ttsKey',
};

/**
 * Returns the whole configuration for the client. It never contains a key, only whether the key
 * is set.
 */
export function readConfig(w: Workspace): StoredConfig {
  const stored = readStoredConfig(w);
  const savedKeys: ConfigGroup = {};
  const config: StoredConfig = {
    ...stored,
    membership: { authority: 'local', pairingCodes: true },
  };
  for (const name of Object.keys(configDefaults)) config[name] = getConfigGroup(stored, name);
  for (const { name } of listSecrets(w, 'config')) {
    const [group = '', field = '', entry] = name.split('.');
    const known = getConfigGroup(config, group);
    // Some fields have several keys. They are described by a list of the keys' names.
    const names = Array.isArray(known[field]) ? known[field] : [];
    const summary = entry ? { [field]: [...names, entry] } : { configured: true };
    config[group] = { ...known, ...summary };
    const savedKeyName = savedKeyNames[name];
    if (savedKeyName) savedKeys[savedKeyName] = { configured: true };
  }
  const browserEngine = {
    ...describeBrowserConfig(getConfigGroup(stored, 'browserEngine')),
    // There is only one browser engine. Tests simulate the choice.
    engineEditable: w.settings.isTest,
  };
  return {
    ...config,
    ...describeServices(w, config),
    browserEngine,
    savedKeys,
    isCloudHost: false,
  };
}

/**
 * Returns the decrypted key with a name such as `openai.key`. Call it only for the request that
 * needs it.
 */
export function readApiKey(w: Workspace, name: string): string | undefined {
  const secret = listSecrets(w, 'config').find((one) => one.name === name);
  return secret && decryptSecret(w, 'config', secret.id);
}

/** Merges the sent groups into the stored ones. Keys are stored in the vault. */
export function changeConfig(w: Workspace, sent: StoredConfig): void {
  const keys = new Set(listSecrets(w, 'config').map(({ name }) => name));
  const change = assignLiveKey(sent, (name) => keys.has(name));
  checkConfig(new Input(change));
  // Earlier versions accepted any number.
  const maxKeys = Math.max(MAX_KEYS, keys.size);
  for (const [group, value] of Object.entries(change)) {
    if (!isRecord(value)) continue;
    for (const [field] of findSecretFields(value)) keys.add(`${group}.${field}`);
  }
  if (keys.size > maxKeys) throw new BadInput('body', `must have at most ${MAX_KEYS} keys`);
  w.db.transaction(() => {
    const groups = readStoredConfig(w);
    deleteKeysOfChangedAddresses(w, groups, change);
    for (const [name, value] of Object.entries(change)) {
      if (!isRecord(value)) groups[name] = value;
      else if (name === 'browserEngine')
        groups[name] = mergeBrowserConfig(getConfigGroup(groups, name), value);
      else groups[name] = { ...getConfigGroup(groups, name), ...saveSecrets(w, name, value) };
    }
    w.db.run('UPDATE accounts SET config = ? WHERE id = ?', JSON.stringify(groups), w.accountId);
  });
}

/**
 * Returns the secrets of a group with their names. A field may contain several keys, each with
 * its own name.
 */
function findSecretFields(fields: ConfigGroup): [name: string, value: unknown][] {
  return Object.entries(fields).flatMap(([field, value]): [string, unknown][] => {
    if (typeof value === 'string') return SECRET_FIELD.test(field) ? [[field, value]] : [];
    if (!isRecord(value) || !/keys$/i.test(field)) return [];
    return Object.entries(value).map(([name, key]) => {
      if (!/^\w{1,64}$/.test(name)) throw new BadInput(field, 'must name each key in one word');
      return [`${field}.${name}`, key];
    });
  });
}

/** Stores the secrets of a group in the vault and returns the other fields. */
function saveSecrets(w: Workspace, group: string, fields: ConfigGroup): ConfigGroup {
  const secrets = findSecretFields(fields);
  for (const [field, value] of secrets) {
    const name = `${group}.${field}`;
    const known = findSecret(w, 'config', name);
    if (value)
      saveSecret(w, { kind: 'config', name, value: String(value), facts: { bots: 'all' } });
    else if (known) deleteSecret(w, 'config', known.id);
  }
  const locked = new Set(secrets.map(([name]) => name.split('.')[0]));
  return Object.fromEntries(Object.entries(fields).filter(([field]) => !locked.has(field)));
}
