import type { ModelSelection } from '../../wire';
import type { ModelOption } from './modelServer';

const usualEfforts = ['low', 'medium', 'high'];

/** Models that take an effort, though the lists of most servers do not say so. */
const takesEffort = /(^|\/)(o[134]\b|gpt-5|gpt-oss|gemini-(2\.5|3)\b)(?!.*(chat|image))/i;

/** What OpenRouter looks for first among the hosts of a model, told by the end of its name. */
const hostWishes = [
  { id: 'nitro', label: 'Nitro' },
  { id: 'floor', label: 'Floor' },
];

/** The efforts of a model whose server lists what it may be sent. */
export const readEfforts = (parameters: unknown): string[] | undefined =>
  Array.isArray(parameters) && parameters.includes('reasoning_effort') ? usualEfforts : undefined;

/** What can be wished of a model besides its name. */
export function withLevels(url: string, option: ModelOption): ModelOption {
  if (option.efforts) return option;
  if (takesEffort.test(option.id)) return { ...option, efforts: usualEfforts };
  const hasHosts = new URL(url).hostname === 'openrouter.ai' && !option.id.includes(':');
  return hasHosts ? { ...option, variants: hostWishes } : option;
}

/** How a choice reads for the server. A wish that the model does not know is left out. */
export function readWishes(option: ModelOption, { effort, variant }: ModelSelection) {
  const isKnown = option.variants?.some(({ id }) => id === variant);
  return {
    name: isKnown ? `${option.id}:${variant}` : option.id,
    effort: option.efforts?.find((id) => id === effort),
  };
}
