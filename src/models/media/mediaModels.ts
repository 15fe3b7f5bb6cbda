import type { MediaModel, VideoModel } from '../../engine/endpoints/media';
import type { EngineConfig, ModelConfig } from '../../engine/records/providerTypes';
import { clampNumber, parseAmount } from '../formFields';

interface MediaModelChoice {
  provider: string;
  model: string;
}

const SEPARATOR = '::';

/** Joins the provider and the model to one value for select fields. */
export const mediaModelKey = ({ provider, model }: MediaModelChoice): string =>
  `${provider}${SEPARATOR}${model}`;

/**
 * Splits the value of a select field into provider and model. Returns null for an empty value,
 * which means that the engine chooses the model.
 */
export function parseMediaModelKey(key: string): MediaModelChoice | null {
  const [provider = '', model = ''] = key.split(SEPARATOR);
  return provider ? { provider, model } : null;
}

/** The options for a select field, including a saved model that the list does not contain. */
export function mediaModelOptions(
  models: MediaModel[],
  selected: string,
): (readonly [key: string, label: string])[] {
  const listed = models.map(
    (one) => [mediaModelKey(one), `${one.providerName} · ${one.label}`] as const,
  );
  if (!selected || listed.some(([key]) => key === selected)) return listed;
  return [...listed, [selected, selected.replace(SEPARATOR, ' · ')]];
}

/**
 * Returns which saved OpenAI key generates images: the separate one for images, else the general
 * one.
 */
export const imageKeySource = (config: EngineConfig): 'image' | 'openai' | 'none' => {
  if (config.parity656.image.openaiConfigured) return 'image';
  return config.keys.openai.configured ? 'openai' : 'none';
};

export const IMAGE_COMPLEXITY_LEVELS = [
  ['low', 'Низкая'],
  ['medium', 'Средняя'],
  ['high', 'Высокая'],
] as const;

export const isServerAddress = (text: string): boolean => /^(https?:\/\/|$)/i.test(text.trim());

interface LimitsForm {
  fallback: string;
  maxPerTurn: string;
  complexity: string;
}

export const toLimitsForm = (image: ModelConfig['image'] | undefined): LimitsForm => ({
  fallback: image?.fallback ? mediaModelKey(image.fallback) : '',
  maxPerTurn: String(image?.maxPerTurn ?? 4),
  complexity: image?.complexity ?? 'medium',
});

export const imageLimitsPatch = ({ fallback, maxPerTurn, complexity }: LimitsForm): object => ({
  imageGen: {
    fallback: parseMediaModelKey(fallback),
    maxPerTurn: Math.round(clampNumber(Number(maxPerTurn), 1, 10, 4)),
    complexity,
  },
});

interface VideoForm {
  selected: string;
  clips: string;
  dailyUsd: string;
}

export const toVideoForm = (video: ModelConfig['video'] | undefined): VideoForm => ({
  selected: video?.provider ? mediaModelKey(video) : '',
  clips: String(video?.maxPerTurn ?? 12),
  dailyUsd: String(video?.dailyUsd ?? 20),
});

export const videoGenPayload = (
  choice: MediaModelChoice | null,
  clips: string,
  dailyUsd: string,
): object => ({
  videoGen: {
    provider: choice?.provider ?? null,
    model: choice?.model ?? null,
    maxPerTurn: Math.round(clampNumber(Number(clips), 1, 30, 12)),
    dailyUsd: clampNumber(parseAmount(dailyUsd), 0, 1000, 20),
  },
});

type Translate = (text: string, values: Record<string, number>) => string;

/** The length and the price of a clip, as far as they are known. */
export const describeClip = ({ seconds, usd }: VideoModel, t: Translate): string =>
  [seconds !== null && t('{value0} с за ролик', { value0: seconds }), usd !== null && `≈ $${usd}`]
    .filter(Boolean)
    .join(' · ');
