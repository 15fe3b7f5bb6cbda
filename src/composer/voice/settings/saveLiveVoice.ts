import { patchBot } from '../../../engine/endpoints/bots';
import { patchLiveSettings, putConfig } from '../../../engine/endpoints/config';
import { engineErrorText } from '../../../engine/errorTexts';
import type { EngineConfig } from '../../../engine/records/providerTypes';
import { translate } from '../../../i18n/translate';
import { isLiveVoiceReady } from '../../../models/voice/liveVoice';
import type { EngineState } from '../../../shell/engineState/types';
import {
  botOverride,
  isLocalOrHttpsEndpoint,
  type LiveVoiceForm,
  liveProviderConfigPatch,
  liveSettingsPatch,
  pickRealtimeVoice,
} from './liveVoiceForm';

/** Something in the form that cannot be saved, in words for its user. */
class Unsuitable extends Error {}

export const explainSaving = (error: unknown): string =>
  error instanceof Unsuitable ? translate(error.message) : engineErrorText(error);

/** Saves the form step by step; what is done before a failure stays done. */
export async function saveLiveVoice(
  engine: EngineState,
  form: LiveVoiceForm,
  onConfig: (config: EngineConfig) => void,
): Promise<void> {
  const { api } = engine;
  const bot = engine.get().selectedBot;
  if (!bot) return;
  if (form.provider === 'codex') {
    throw new Unsuitable('Доступно только в локальном приложении Desktop.');
  }
  if (form.provider === 'custom' && !isLocalOrHttpsEndpoint(form.customEndpoint)) {
    throw new Unsuitable(
      'Адрес должен начинаться с https:// (http:// — только для 127.0.0.1 / localhost).',
    );
  }
  const patch = liveProviderConfigPatch(form);
  if (patch) {
    const config = await putConfig(api, patch);
    onConfig(config);
    if (form.provider === 'azure' && !isLiveVoiceReady(config)) {
      throw new Unsuitable('Azure не готов: проверьте адрес, deployment и ключ.');
    }
  }
  await patchLiveSettings(api, liveSettingsPatch(form));
  await patchBot(api, bot.id, { liveVoice: pickRealtimeVoice(form.botVoice) || null });
  const liveOverride = botOverride(form);
  const known = bot.voice656.liveOverride ?? null;
  if (JSON.stringify(liveOverride) !== JSON.stringify(known)) {
    await patchBot(api, bot.id, { liveOverride });
  }
  await engine.refreshAll();
}
