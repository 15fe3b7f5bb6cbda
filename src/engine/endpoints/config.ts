import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';
import { normalizeConfig } from '../records/config';
import type { EngineConfig, LiveSettings } from '../records/providerTypes';

export const getConfig = (client: RequestCore): Promise<EngineConfig> =>
  client.request('/api/config', {}, normalizeConfig);

/** The group and the field of each credential in the engine's configuration. */
const credentialFields = new Map([
  ['xaiApiKey', ['xai', 'key']],
  ['boxToken', ['box', 'token']],
  ['opencodeGoApiKey', ['opencodeGo', 'apiKey']],
  ['ttsKey', ['tts', 'key']],
  ['geminiTtsKey', ['tts', 'geminiKey']],
  ['fishAudioKey', ['tts', 'fishKey']],
  ['openaiImageApiKey', ['imageGen', 'key']],
  ['openaiApiKey', ['openai', 'key']],
  ['openrouterApiKey', ['openrouter', 'key']],
  ['mistralApiKey', ['mistral', 'key']],
  ['minimaxApiKey', ['minimax', 'key']],
  ['cerebrasApiKey', ['cerebras', 'key']],
  ['groqApiKey', ['groq', 'key']],
  ['greenferenceApiKey', ['greenference', 'key']],
  ['modelgoApiKey', ['modelgo', 'key']],
  ['metaApiKey', ['meta', 'key']],
  ['deepseekApiKey', ['deepseek', 'key']],
] as const satisfies [string, [string, string]][]);

async function hasAnthropicKey(client: RequestCore): Promise<boolean> {
  try {
    return (await getConfig(client)).keys.anthropic.configured;
  } catch {
    return false;
  }
}

export const patchConfig = (client: RequestCore, fields: object): Promise<EngineConfig> =>
  client.request('/api/config', jsonInit('PATCH', fields), normalizeConfig);

export const putConfig = (client: RequestCore, fields: object): Promise<EngineConfig> =>
  client.request('/api/config', jsonInit('PUT', fields), normalizeConfig);

export const getLiveSettings = async (client: RequestCore): Promise<LiveSettings> =>
  (await getConfig(client)).live;

export const patchLiveSettings = (client: RequestCore, fields: object): Promise<LiveSettings> =>
  client.request(
    '/api/live/settings',
    jsonInit('PATCH', fields),
    (response) => normalizeConfig({ live: asRecord(response).live }).live,
  );

export async function saveCredential(
  client: RequestCore,
  target: string,
  value: string,
): Promise<void> {
  if (target === 'onePasswordToken') {
    await client.request('/api/logins/1password', jsonInit('POST', { token: value }));
    return;
  }
  if (target === 'anthropicApiKey') {
    // The first Anthropic key must not switch every bot to it. A later key leaves that setting
    // unchanged.
    const choice = (await hasAnthropicKey(client)) ? {} : { everyClaudeBot: false };
    await client.request('/api/config', jsonInit('PUT', { anthropic: { key: value, ...choice } }));
    return;
  }
  const place = (credentialFields as Map<string, readonly [string, string]>).get(target);
  if (!place) {
    throw new EngineError('Unsupported credential target', 400, 'unsupported_credential');
  }
  const [group, field] = place;
  await client.request('/api/config', jsonInit('PUT', { [group]: { [field]: value } }));
}
