import { isRecord } from '../../base/http/input';
import { BadInput } from '../../base/http/refusal';
import type { Workspace } from '../../context';
import { deleteSecret, keepSecret, listSecrets, openSecret } from '../../homes/safe/secrets';
import {
  defaults,
  type Group,
  type Groups,
  groupOf,
  readStored,
} from '../../homes/settings/storedConfig';
import { placeLiveKey } from '../voice/liveSettings';
import { changeBrowser, describeBrowser } from './browserConfig';
import { describeServices, forgetMovedKeys } from './serviceConfig';

const SECRET_FIELD = /(^|[a-z])(key|token|secret|password)$/i;

/** Keys that the client looks for in a list of their own. */
const listedKeys: Record<string, string> = {
  'live.key': 'openaiLiveKey',
  'live.azureKey': 'azureOpenAIKey',
  'tts.azureKey': 'azureSpeechKey',
  'tts.fishKey': 'fishAudioKey',
  'tts.geminiKey': 'geminiTtsKey',
  'tts.key': 'ttsKey',
};

/** The whole configuration. Of a key it only says that there is one. */
export function readConfig(w: Workspace): Groups {
  const stored = readStored(w);
  const savedKeys: Group = {};
  const config: Groups = { ...stored, membership: { authority: 'local', pairingCodes: true } };
  for (const name of Object.keys(defaults)) config[name] = groupOf(stored, name);
  for (const { name } of listSecrets(w, 'config')) {
    const [group = '', field = '', entry] = name.split('.');
    const known = groupOf(config, group);
    // Of several keys in one field it gives the names.
    const names = Array.isArray(known[field]) ? known[field] : [];
    const told = entry ? { [field]: [...names, entry] } : { configured: true };
    config[group] = { ...known, ...told };
    const listed = listedKeys[name];
    if (listed) savedKeys[listed] = { configured: true };
  }
  const browserEngine = {
    ...describeBrowser(groupOf(stored, 'browserEngine')),
    // There is one program to drive; the choice is played.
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

/** A key under the name of its group and field, for the one call that needs it. */
export function openKey(w: Workspace, name: string): string | undefined {
  const secret = listSecrets(w, 'config').find((one) => one.name === name);
  return secret && openSecret(w, 'config', secret.id);
}

/** Groups that hold nothing but switches. */
const switches = ['features', 'privacy'];

function checkSwitches(change: Groups): void {
  for (const group of switches.filter((name) => change[name] !== undefined)) {
    const fields = change[group];
    if (!isRecord(fields)) throw new BadInput(group, 'must be an object');
    for (const [field, value] of Object.entries(fields)) {
      if (typeof value !== 'boolean')
        throw new BadInput(`${group}.${field}`, 'must be true or false');
    }
  }
}

/** Lays the sent groups over the stored ones; keys go into the safe. */
export function changeConfig(w: Workspace, sent: Groups): void {
  const keys = new Set(listSecrets(w, 'config').map(({ name }) => name));
  const change = placeLiveKey(sent, (name) => keys.has(name));
  checkSwitches(change);
  w.db.transaction(() => {
    const groups = readStored(w);
    forgetMovedKeys(w, groups, change);
    for (const [name, value] of Object.entries(change)) {
      if (!isRecord(value)) groups[name] = value;
      else if (name === 'browserEngine') groups[name] = changeBrowser(groupOf(groups, name), value);
      else groups[name] = { ...groupOf(groups, name), ...open(w, name, value) };
    }
    w.db.run('UPDATE accounts SET config = ? WHERE id = ?', JSON.stringify(groups), w.accountId);
  });
}

/** The secrets of a group by their names. A field may hold several, each under a name of its own. */
function secretsIn(fields: Group): [name: string, value: unknown][] {
  return Object.entries(fields).flatMap(([field, value]): [string, unknown][] => {
    if (typeof value === 'string') return SECRET_FIELD.test(field) ? [[field, value]] : [];
    if (!isRecord(value) || !/keys$/i.test(field)) return [];
    return Object.entries(value).map(([name, key]) => {
      if (!/^\w{1,64}$/.test(name)) throw new BadInput(field, 'must name each key in one word');
      return [`${field}.${name}`, key];
    });
  });
}

/** The fields of a group that are no secrets; the others are locked away. */
function open(w: Workspace, group: string, fields: Group): Group {
  const secrets = secretsIn(fields);
  for (const [field, value] of secrets) {
    const name = `${group}.${field}`;
    const known = listSecrets(w, 'config').find((secret) => secret.name === name);
    if (value)
      keepSecret(w, { kind: 'config', name, value: String(value), facts: { bots: 'all' } });
    else if (known) deleteSecret(w, 'config', known.id);
  }
  const locked = new Set(secrets.map(([name]) => name.split('.')[0]));
  return Object.fromEntries(Object.entries(fields).filter(([field]) => !locked.has(field)));
}
