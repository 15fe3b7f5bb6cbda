import type { ModelConfig } from '../../engine/records/providerTypes';
import { clampNumber, parseAmount } from '../formFields';

export const STT_LANGUAGES: readonly string[] =
  'ar bn zh cs da nl en fi fr de el he hi hu id it ja ko ms no fa pl pt ro ru es sv th tr uk ur vi'.split(
    ' ',
  );

/**
 * The selectable pauses of a call in milliseconds. After such a pause the bot assumes that the
 * user has finished speaking.
 */
export const CALL_PAUSE_PRESETS: readonly number[] = [1200, 1700, 2500, 3500];
export const DEFAULT_CALL_PAUSE_MS = 1700;

export const FISH_MODELS: readonly string[] = [
  's2.1-pro',
  's3-pro-free',
  's2.1-pro-free',
  'drama-3',
];

export const CARTESIA_LANGUAGE_RE = /^$|^[a-z]{2,3}(-[A-Z]{2})?$/;
const CARTESIA_MODEL_LENGTH = 100;

export interface ExtrasForm {
  hearWith: string;
  hearLanguage: string;
  pause: string;
  fishModel: string;
  temperature: string;
  topP: string;
  speed: string;
  mp3Bitrate: string;
  cartesiaModel: string;
  cartesiaLanguage: string;
}

export function toExtrasForm(tts: ModelConfig['tts']): ExtrasForm {
  const { temperature = 0.7, topP = 0.7, speed = 1, mp3Bitrate = 128 } = tts.fishSynthesis ?? {};
  return {
    hearWith: tts.hearWith,
    hearLanguage: tts.hearLanguage,
    pause: String(tts.callPauseMs ?? DEFAULT_CALL_PAUSE_MS),
    fishModel: tts.fishModel,
    temperature: String(temperature),
    topP: String(topP),
    speed: String(speed),
    mp3Bitrate: String(mp3Bitrate),
    // The engine stores these values but never returns them, so their fields start empty.
    cartesiaModel: '',
    cartesiaLanguage: '',
  };
}

/** The presets, and the saved pause if it is not one of them. */
export const getPauseChoices = (pause: string): number[] =>
  [...new Set([...CALL_PAUSE_PRESETS, Number(pause)])].sort((one, other) => one - other);

type Synthesis = Record<'temperature' | 'topP' | 'speed' | 'mp3Bitrate', number>;

export const fishSynthesisSettings = (typed: Synthesis): Synthesis => ({
  temperature: clampNumber(typed.temperature, 0, 1, 0.7),
  topP: clampNumber(typed.topP, 0, 1, 0.7),
  speed: clampNumber(typed.speed, 0.5, 2, 1),
  mp3Bitrate: typed.mp3Bitrate === 64 ? 64 : 128,
});

interface SavedVoiceState {
  provider: string;
  hasElevenLabsKey: boolean;
  /** The selected Fish Audio model, or an empty text for the default. */
  fishModel?: string;
}

/** Returns the changes to save, without settings that the saved provider and key cannot use. */
export function buildExtrasPatch(
  form: ExtrasForm,
  { provider, hasElevenLabsKey, fishModel }: SavedVoiceState,
): object {
  const pause = clampNumber(Number(form.pause), 500, 5000, DEFAULT_CALL_PAUSE_MS);
  const tts: Record<string, unknown> = {
    hearLanguage: form.hearLanguage,
    callPauseMs: Math.round(pause),
  };
  if (hasElevenLabsKey) tts.hearWith = form.hearWith;
  if (provider === 'fish') {
    if (form.fishModel || fishModel) tts.fishModel = form.fishModel;
    tts.fishSynthesis = fishSynthesisSettings({
      temperature: parseAmount(form.temperature),
      topP: parseAmount(form.topP),
      speed: parseAmount(form.speed),
      mp3Bitrate: Number(form.mp3Bitrate),
    });
  }
  if (provider === 'cartesia') {
    const model = form.cartesiaModel.trim().slice(0, CARTESIA_MODEL_LENGTH);
    const language = form.cartesiaLanguage.trim();
    if (model) tts.cartesiaModel = model;
    if (CARTESIA_LANGUAGE_RE.test(language)) tts.cartesiaLanguage = language;
  }
  return { tts };
}
