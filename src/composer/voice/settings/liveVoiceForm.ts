import type { EngineConfig } from '../../../engine/records/providerTypes';
import type { Bot } from '../../../engine/records/types';
import { clampNumber } from '../../../models/fields';

export const REALTIME_VOICES: readonly string[] =
  'marin cedar alloy ash ballad coral echo sage shimmer verse gleam meridian quartz ripple vesper willow stone delta cinder beacon bossa tempo nuri juni flitz brise sillage nira harema shida noeul'.split(
    ' ',
  );
export const DEFAULT_REALTIME_VOICE = 'marin';
export const GEMINI_VOICES: readonly string[] =
  'Puck Charon Kore Fenrir Aoede Leda Orus Zephyr'.split(' ');
export const DEFAULT_GEMINI_LIVE_MODEL = 'gemini-3.8-live';

export const pickRealtimeVoice = (voice: string | null | undefined): string =>
  REALTIME_VOICES.find((one) => one === voice) ?? '';

export interface LiveVoiceForm {
  provider: string;
  voice: string;
  /** Empty: the bot speaks with the voice above. */
  botVoice: string;
  readTypedReplies: boolean;
  idleMinutes: string;
  azureEndpoint: string;
  azureDeployment: string;
  key: string;
  geminiVoice: string;
  geminiModel: string;
  freeTalk: boolean;
  customEndpoint: string;
  customModel: string;
  standby: boolean;
  standbyIdleSeconds: string;
  historyMessages: string;
  historyMessageChars: string;
  historyTotalChars: string;
  /** Empty: the bot is called as set above. */
  botProvider: string;
  fishAgentId: string;
}

const written = (value: number | null): string => (value === null ? '' : String(value));

/** The form as the engine knows it. A key never comes back. */
export function fillLiveVoiceForm(
  { live, parity656: { live: more } }: EngineConfig,
  bot: Bot | null,
): LiveVoiceForm {
  const override = bot?.voice656.liveOverride ?? null;
  return {
    provider: live.provider || 'openai',
    voice: pickRealtimeVoice(live.voice) || DEFAULT_REALTIME_VOICE,
    botVoice: pickRealtimeVoice(bot?.liveVoice),
    readTypedReplies: live.readTypedReplies,
    idleMinutes: String(live.idleMinutes || 5),
    azureEndpoint: live.azureEndpoint,
    azureDeployment: live.azureDeployment,
    key: '',
    geminiVoice: GEMINI_VOICES.find((one) => one === more.geminiVoice) ?? 'Puck',
    geminiModel: more.geminiModel.replace(/^models\//, '') || DEFAULT_GEMINI_LIVE_MODEL,
    freeTalk: more.freeTalk,
    customEndpoint: more.customEndpoint,
    customModel: more.customModel,
    standby: more.standby,
    standbyIdleSeconds: String(more.standbyIdleSeconds ?? 15),
    historyMessages: written(more.historyMessages),
    historyMessageChars: written(more.historyMessageChars),
    historyTotalChars: written(more.historyTotalChars),
    botProvider: override?.provider ?? '',
    fishAgentId: (override?.provider === 'fish' && override.fishAgentId) || '',
  };
}

/** A service with a server of its own is only asked where nobody can read along. */
export function isLocalOrHttpsEndpoint(address: string): boolean {
  if (!URL.canParse(address.trim())) return false;
  const { protocol, hostname } = new URL(address.trim());
  const isHere = ['127.0.0.1', 'localhost', '[::1]', '::1'].includes(hostname);
  return protocol === 'https:' || (protocol === 'http:' && isHere);
}

const speechKeys: Record<string, string | undefined> = {
  fish: 'fishKey',
  gemini: 'geminiKey',
  elevenlabs: 'key',
};

/** What of the form belongs into the configuration, where the keys are kept; null when nothing does. */
export function liveProviderConfigPatch(form: LiveVoiceForm): object | null {
  const { provider } = form;
  const key = form.key.trim();
  const withKey = key ? { key } : {};
  if (provider === 'azure') {
    const azureEndpoint = form.azureEndpoint.trim();
    const azureDeployment = form.azureDeployment.trim();
    return { live: { provider, azureEndpoint, azureDeployment, ...withKey } };
  }
  if (provider === 'custom') {
    const customEndpoint = form.customEndpoint.trim();
    const customModel = form.customModel.trim();
    return { live: { provider, customEndpoint, customModel, ...withKey } };
  }
  if (!key || provider === 'codex') return null;
  // The same key also lets the service read answers aloud.
  const field = speechKeys[provider];
  return field ? { tts: { [field]: key } } : { live: { provider, key } };
}

const limits = {
  historyMessages: [0, 200],
  historyMessageChars: [100, 12_000],
  historyTotalChars: [500, 60_000],
} as const;

function readWhole(text: string, min: number, max: number): number | undefined {
  const value = text.trim() ? Math.round(Number(text)) : Number.NaN;
  return Number.isFinite(value) ? clampNumber(value, min, max, min) : undefined;
}

/** The settings that only some services know. What cannot be read stays as it is stored. */
export function liveParityFields(form: LiveVoiceForm): object {
  const fields: Record<string, unknown> = {};
  for (const [name, [min, max]] of Object.entries(limits)) {
    const value = readWhole(form[name as keyof typeof limits], min, max);
    if (value !== undefined) fields[name] = value;
  }
  if (form.provider === 'gemini') {
    const model = form.geminiModel.trim();
    fields.geminiVoice = form.geminiVoice;
    fields.geminiModel = /^[\w.-]{1,80}$/.test(model) ? model : DEFAULT_GEMINI_LIVE_MODEL;
    fields.freeTalk = form.freeTalk;
  }
  if (form.provider === 'openai') {
    fields.standby = form.standby;
    if (form.standby) fields.standbyIdleSeconds = readWhole(form.standbyIdleSeconds, 5, 60);
  }
  return fields;
}

/** The change of the settings that every save sends. */
export function liveSettingsPatch(form: LiveVoiceForm): object {
  const { provider, readTypedReplies } = form;
  const shared = {
    voice: pickRealtimeVoice(form.voice) || DEFAULT_REALTIME_VOICE,
    readTypedReplies,
    idleMinutes: Number(form.idleMinutes),
  };
  if (provider === 'azure') return shared;
  // The configuration holds this choice already, together with its address.
  if (provider === 'custom') return { ...shared, ...liveParityFields(form) };
  return { provider, ...shared, ...liveParityFields(form) };
}

/** Which service answers the calls of one bot; null: the same as for all. */
export function botOverride({ botProvider, fishAgentId }: LiveVoiceForm) {
  if (botProvider === 'openai') return { provider: 'openai' } as const;
  if (botProvider !== 'fish') return null;
  const id = fishAgentId.trim();
  return { provider: 'fish', ...(id && { fishAgentId: id }) } as const;
}
