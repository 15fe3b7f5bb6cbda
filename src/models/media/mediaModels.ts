import type { MediaModel, VideoModel } from '../../engine/endpoints/media';
import type { ConfigParity, EngineConfig } from '../../engine/records/providerTypes';
import { clampNumber } from '../fields';

interface Choice {
  provider: string;
  model: string;
}

const BETWEEN = '::';

/** A model as one text, for lists. */
export const mediaModelKey = ({ provider, model }: Choice): string =>
  `${provider}${BETWEEN}${model}`;

/** Nothing for the empty text, which leaves the choice to the engine. */
export function readMediaModelKey(key: string): Choice | null {
  const [provider = '', model = ''] = key.split(BETWEEN);
  return provider ? { provider, model } : null;
}

/** The models of a list, with a saved one that is missing from it. */
export function mediaModelOptions(
  models: MediaModel[],
  selected: string,
): (readonly [key: string, label: string])[] {
  const listed = models.map(
    (one) => [mediaModelKey(one), `${one.providerName} · ${one.label}`] as const,
  );
  if (!selected || listed.some(([key]) => key === selected)) return listed;
  return [...listed, [selected, selected.replace(BETWEEN, ' · ')]];
}

/** Which key of OpenAI draws: one for pictures alone comes first. */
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

export const readLimitsForm = (image: ConfigParity['image'] | undefined): LimitsForm => ({
  fallback: image?.fallback ? mediaModelKey(image.fallback) : '',
  maxPerTurn: String(image?.maxPerTurn ?? 4),
  complexity: image?.complexity ?? 'medium',
});

export const imageLimitsPatch = ({ fallback, maxPerTurn, complexity }: LimitsForm): object => ({
  imageGen: {
    fallback: readMediaModelKey(fallback),
    maxPerTurn: Math.round(clampNumber(Number(maxPerTurn), 1, 10, 4)),
    complexity,
  },
});

interface VideoForm {
  selected: string;
  clips: string;
  dailyUsd: string;
}

export const readVideoForm = (video: ConfigParity['video'] | undefined): VideoForm => ({
  selected: video?.provider ? mediaModelKey(video) : '',
  clips: String(video?.maxPerTurn ?? 12),
  dailyUsd: String(video?.dailyUsd ?? 20),
});

export const videoGenPayload = (
  choice: Choice | null,
  clips: string,
  dailyUsd: string,
): object => ({
  videoGen: {
    provider: choice?.provider ?? null,
    model: choice?.model ?? null,
    maxPerTurn: Math.round(clampNumber(Number(clips), 1, 30, 12)),
    dailyUsd: clampNumber(Number(dailyUsd), 0, 1000, 20),
  },
});

type Translate = (text: string, values: Record<string, number>) => string;

/** How long a clip is and what it costs, as far as that is known. */
export const describeClip = ({ seconds, usd }: VideoModel, t: Translate): string =>
  [seconds !== null && t('{value0} с за ролик', { value0: seconds }), usd !== null && `≈ $${usd}`]
    .filter(Boolean)
    .join(' · ');
