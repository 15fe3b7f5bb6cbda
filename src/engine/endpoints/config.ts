/*
 * Reads and changes the engine's configuration and stores credentials in it. Responses that carry
 * settings pass through `normalizeConfig`, so callers get the same shape from reads and writes.
 * `saveCredential` maps a flat credential name to its place in the configuration, with separate
 * branches for two names that need other handling.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { apiKeyProviderEntries } from '../records/apiKeyProviders';
import { asRecord } from '../records/coerce';
import { normalizeConfig } from '../records/config';
import type { EngineConfig, LiveSettings } from '../records/providerTypes';

export const getConfig = (client: RequestCore): Promise<EngineConfig> =>
  client.request('/api/config', {}, normalizeConfig);

/**
 * For a provider section 'x' without its own `keyField`, the entry is `['xApiKey', ['x', 'key']]`.
 */
type CredentialField = [credential: string, field: [section: string, key: string]];

/** The section and the field of each credential in the engine's configuration. */
const credentialFields = new Map([
  ...apiKeyProviderEntries.map(
    ([section, { keyField = 'key' }]): CredentialField => [`${section}ApiKey`, [section, keyField]],
  ),
  ['boxToken', ['box', 'token']],
  ['ttsKey', ['tts', 'key']],
  ['geminiTtsKey', ['tts', 'geminiKey']],
  ['fishAudioKey', ['tts', 'fishKey']],
  ['openaiImageApiKey', ['imageGen', 'key']],
] as CredentialField[]);

async function hasAnthropicKey(client: RequestCore): Promise<boolean> {
  try {
    return (await getConfig(client)).keys.anthropic.configured;
  } catch {
    // A failed read counts as no key, so saving goes on, and `saveCredential` then sends
    // `everyClaudeBot: false`.
    return false;
  }
}

export const patchConfig = (client: RequestCore, fields: object): Promise<EngineConfig> =>
  client.request('/api/config', jsonInit('PATCH', fields), normalizeConfig);

export const putConfig = (client: RequestCore, fields: object): Promise<EngineConfig> =>
  client.request('/api/config', jsonInit('PUT', fields), normalizeConfig);

export const getLiveSettings = async (client: RequestCore): Promise<LiveSettings> =>
  (await getConfig(client)).live;

/**
 * The response holds just the live part. It is wrapped in an otherwise empty configuration so that
 * `normalizeConfig` can apply the same rules as in `getLiveSettings`.
 */
export const patchLiveSettings = (client: RequestCore, fields: object): Promise<LiveSettings> =>
  client.request(
    '/api/live/settings',
    jsonInit('PATCH', fields),
    (response) => normalizeConfig({ live: asRecord(response).live }).live,
  );

/**
 * Resolves without a value; read the configuration again to see the new state. Failed requests
 * reject, except for the check made by `hasAnthropicKey`.
 */
export async function saveCredential(
  client: RequestCore,
  target: string,
  value: string,
): Promise<void> {
  // This token has its own route and no entry in `credentialFields`, so it must be handled before
  // the lookup.
  if (target === 'onePasswordToken') {
    await client.request('/api/logins/1password', jsonInit('POST', { token: value }));
    return;
  }
  if (target === 'anthropicApiKey') {
    // When the first Anthropic key is saved, the bots with Claude models must not all switch to
    // it. Later keys leave this setting unchanged.
    const choice = (await hasAnthropicKey(client)) ? {} : { everyClaudeBot: false };
    // The check above has to finish before this request, because afterwards a key would exist in
    // any case.
    await client.request('/api/config', jsonInit('PUT', { anthropic: { key: value, ...choice } }));
    return;
  }
  const place = credentialFields.get(target);
  // An unknown name fails here, before anything is sent, with the status 400 set locally.
  if (!place) {
    throw new EngineError('Unsupported credential target', 400, 'unsupported_credential');
  }
  const [group, field] = place;
  // For example, 'fishAudioKey' sends `{ tts: { fishKey: value } }`, without the other keys of
  // that section.
  await client.request('/api/config', jsonInit('PUT', { [group]: { [field]: value } }));
}
