import type { EngineConfig } from '../../../engine/records/providerTypes';
import type { Bot } from '../../../engine/records/types';
import { clampNumber } from '../../../models/formFields';
import type { SyncedFormOptions } from '../../../shell/kit/useSyncedForm';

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
  /** Empty if the bot uses the default voice. */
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
  /** Empty if the bot uses the same voice service as all other bots. */
  botProvider: string;
  fishAgentId: string;
}

/** A key belongs to the service that was selected when it was typed. */
const keyFields = [
  'provider',
  'key',
  'azureEndpoint',
  'azureDeployment',
  'customEndpoint',
  'customModel',
] as const;

export const liveVoiceFormRules: SyncedFormOptions<LiveVoiceForm> = {
  groups: [keyFields, ['botProvider', 'fishAgentId']],
};

/** A typed key with the service that it is for. */
export type UnsavedKey = Pick<LiveVoiceForm, (typeof keyFields)[number]>;

export const getUnsavedKey = (form: LiveVoiceForm): UnsavedKey | null =>
  form.key ? (Object.fromEntries(keyFields.map((name) => [name, form[name]])) as UnsavedKey) : null;

const formatNumber = (value: number | null): string => (value === null ? '' : String(value));

/**
 * Creates the form from the stored settings. The engine never returns keys, so the key is empty.
 */
export function fillLiveVoiceForm(
  { live, parity656: { live: extended } }: EngineConfig,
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
    geminiVoice: GEMINI_VOICES.find((one) => one === extended.geminiVoice) ?? 'Puck',
    geminiModel: extended.geminiModel.replace(/^models\//, '') || DEFAULT_GEMINI_LIVE_MODEL,
    freeTalk: extended.freeTalk,
    customEndpoint: extended.customEndpoint,
    customModel: extended.customModel,
    standby: extended.standby,
    standbyIdleSeconds: String(extended.standbyIdleSeconds ?? 15),
    historyMessages: formatNumber(extended.historyMessages),
    historyMessageChars: formatNumber(extended.historyMessageChars),
    historyTotalChars: formatNumber(extended.historyTotalChars),
    botProvider: override?.provider ?? '',
    fishAgentId: (override?.provider === 'fish' && override.fishAgentId) || '',
  };
}

const speechKeyFields: Record<string, string | undefined> = {
  fish: 'fishKey',
  gemini: 'geminiKey',
  elevenlabs: 'key',
};

/**
 * Returns the part of the form that belongs to the provider configuration, which also stores the
 * keys. Returns null if there is nothing to save.
 */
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
  // The text-to-speech settings store the keys of these services, which calls use as well.
  const field = speechKeyFields[provider];
  return field ? { tts: { [field]: key } } : { live: { provider, key } };
}

const limits = {
  historyMessages: [0, 200],
  historyMessageChars: [100, 12_000],
  historyTotalChars: [500, 60_000],
} as const;

function parseInteger(text: string, min: number, max: number): number | undefined {
  const value = text.trim() ? Math.round(Number(text)) : Number.NaN;
  return Number.isFinite(value) ? clampNumber(value, min, max, min) : undefined;
}

/**
 * Returns the settings that only some services have. Invalid values are left out, so that the
 * stored ones stay.
 */
export function liveParityFields(form: LiveVoiceForm): object {
  const fields: Record<string, unknown> = {};
  for (const [name, [min, max]] of Object.entries(limits)) {
    const value = parseInteger(form[name as keyof typeof limits], min, max);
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
    if (form.standby) fields.standbyIdleSeconds = parseInteger(form.standbyIdleSeconds, 5, 60);
  }
  return fields;
}

/** Returns the settings that every save sends. */
export function liveSettingsPatch(form: LiveVoiceForm): object {
  const { provider, readTypedReplies } = form;
  const shared = {
    voice: pickRealtimeVoice(form.voice) || DEFAULT_REALTIME_VOICE,
    readTypedReplies,
    idleMinutes: Number(form.idleMinutes),
  };
  if (provider === 'azure') return shared;
  // A custom server's provider is left out here, because `liveProviderConfigPatch` saves it
  // together with its endpoint.
  if (provider === 'custom') return { ...shared, ...liveParityFields(form) };
  return { provider, ...shared, ...liveParityFields(form) };
}

/**
 * Returns the voice service that is set for this bot alone, or null if the bot uses the common
 * one.
 */
export function getBotOverride({ botProvider, fishAgentId }: LiveVoiceForm) {
  if (botProvider === 'openai') return { provider: 'openai' } as const;
  if (botProvider !== 'fish') return null;
  const id = fishAgentId.trim();
  return { provider: 'fish', ...(id && { fishAgentId: id }) } as const;
}
