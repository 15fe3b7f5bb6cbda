import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import { asRecord } from '../records/coerce';
import { normalizeConfig } from '../records/config';
import type { EngineConfig, LiveSettings } from '../records/providerTypes';

/** Where the engine keeps each credential: the group of its configuration and the field there. */
const credentialPlaces = new Map([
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

async function hasAnthropicKey(core: RequestCore): Promise<boolean> {
  try {
    return (await configEndpoints.getConfig(core)).keys.anthropic.configured;
  } catch {
    return false;
  }
}

export const configEndpoints = {
  getConfig: (core: RequestCore): Promise<EngineConfig> =>
    core.request('/api/config', {}, normalizeConfig),

  patchConfig: (core: RequestCore, fields: object): Promise<EngineConfig> =>
    core.request('/api/config', jsonInit('PATCH', fields), normalizeConfig),

  putConfig: (core: RequestCore, fields: object): Promise<EngineConfig> =>
    core.request('/api/config', jsonInit('PUT', fields), normalizeConfig),

  getLiveSettings: (core: RequestCore): Promise<LiveSettings> =>
    core.request('/api/config', {}, (answer) => normalizeConfig(answer).live),

  patchLiveSettings: (core: RequestCore, fields: object): Promise<LiveSettings> =>
    core.request(
      '/api/live/settings',
      jsonInit('PATCH', fields),
      (answer) => normalizeConfig({ live: asRecord(answer).live }).live,
    ),

  async saveCredential(core: RequestCore, target: string, value: string): Promise<void> {
    if (target === 'onePasswordToken') {
      await core.request('/api/logins/1password', jsonInit('POST', { token: value }));
      return;
    }
    if (target === 'anthropicApiKey') {
      // A first key must not move every bot to it; a later one leaves that choice alone.
      const choice = (await hasAnthropicKey(core)) ? {} : { everyClaudeBot: false };
      await core.request('/api/config', jsonInit('PUT', { anthropic: { key: value, ...choice } }));
      return;
    }
    const place = (credentialPlaces as Map<string, readonly [string, string]>).get(target);
    if (!place) {
      throw new EngineError('Unsupported credential target', 400, 'unsupported_credential');
    }
    const [group, field] = place;
    await core.request('/api/config', jsonInit('PUT', { [group]: { [field]: value } }));
  },
};
