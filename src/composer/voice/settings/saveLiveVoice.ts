/*
 * Sends the form to the engine step by step: the provider configuration with its key, the live
 * settings, the bot's voice, the bot's own service if it changed, and then a refresh of the engine
 * state. Problems of the form itself are thrown as InvalidFormError, whose message formatSaveError
 * translates; other errors get their text from engineErrorText.
 */
import { patchBot } from '../../../engine/endpoints/bots';
import { patchLiveSettings, putConfig } from '../../../engine/endpoints/config';
import { engineErrorText } from '../../../engine/errorTexts';
import { isLocalOrHttpsEndpoint } from '../../../engine/keyAddresses';
import type { EngineConfig } from '../../../engine/records/providerTypes';
import { translate } from '../../../i18n/translate';
import { isLiveVoiceReady } from '../../../models/voice/liveVoice';
import type { EngineState } from '../../../shell/engineState/types';
import {
  getBotOverride,
  type LiveVoiceForm,
  liveProviderConfigPatch,
  liveSettingsPatch,
  pickRealtimeVoice,
} from './liveVoiceForm';

/** The form contains a value that cannot be saved. The message is a text key for the user. */
class InvalidFormError extends Error {}

export const formatSaveError = (error: unknown): string =>
  error instanceof InvalidFormError ? translate(error.message) : engineErrorText(error);

/** Saves the form in several requests. If one fails, the earlier ones stay saved. */
export async function saveLiveVoice(
  engine: EngineState,
  form: LiveVoiceForm,
  onConfig: (config: EngineConfig) => void,
): Promise<void> {
  const { api } = engine;
  // Read once before the first request, so all requests concern the same bot even if the user
  // selects another one meanwhile.
  const bot = engine.get().selectedBot;
  if (!bot) return;
  if (form.provider === 'codex') {
    throw new InvalidFormError('Доступно только в локальном приложении Desktop.');
  }
  // Checked before anything is sent, so a rejected address leaves the stored settings as they
  // were.
  if (form.provider === 'custom' && !isLocalOrHttpsEndpoint(form.customEndpoint)) {
    throw new InvalidFormError(
      'Адрес должен начинаться с https:// (http:// — только для 127.0.0.1 / localhost).',
    );
  }
  const patch = liveProviderConfigPatch(form);
  if (patch) {
    const config = await putConfig(api, patch);
    onConfig(config);
    // Readiness is judged by the engine's answer, not by the form, whose key field is empty when a
    // stored key is kept. By now onConfig has passed on the saved configuration, and the error
    // stops the later requests.
    if (form.provider === 'azure' && !isLiveVoiceReady(config)) {
      throw new InvalidFormError('Azure не готов: проверьте адрес, deployment и ключ.');
    }
  }
  await patchLiveSettings(api, liveSettingsPatch(form));
  await patchBot(api, bot.id, { liveVoice: pickRealtimeVoice(form.botVoice) || null });
  const liveOverride = getBotOverride(form);
  const savedOverride = bot.voice656.liveOverride ?? null;
  // An unchanged choice, including null on both sides, needs no second patchBot.
  if (JSON.stringify(liveOverride) !== JSON.stringify(savedOverride)) {
    await patchBot(api, bot.id, { liveOverride });
  }
  await engine.refreshAll();
}
