import { asFields, type Fields, isRecord } from '../../base/http/input';
import type { ModelSelection } from '../../wire';
import type { ModelOption } from './modelServer';

const usualEfforts = ['low', 'medium', 'high'];
const allEfforts = [...usualEfforts, 'xhigh', 'max'];

/** The version in a name, whichever sign stands in it; the day of a release is none. */
export const versionOf = (id: string): number =>
  Number(/\d+([.-]\d{1,2}(?!\d))?/.exec(id)?.[0].replace('-', '.') ?? 0);

/** Families whose models take an effort, each since a version, though most lists do not say so. */
const families: { names: RegExp; efforts: (version: number) => string[] | null }[] = [
  { names: /^gpt-oss/, efforts: () => usualEfforts },
  { names: /^o\d/, efforts: () => usualEfforts },
  { names: /^gpt-/, efforts: (at) => (at < 5 ? null : at < 5.6 ? usualEfforts : allEfforts) },
  { names: /^claude-/, efforts: (at) => (at < 5 ? null : allEfforts) },
  { names: /^gemini-/, efforts: (at) => (at < 2.5 ? null : usualEfforts) },
  { names: /^deepseek-(v[4-9]|v\d\d|flash)/, efforts: () => ['low', 'high', 'max'] },
];

function guessEfforts(id: string): string[] | null {
  const name = id.toLowerCase().replace(/^.*\//, '');
  if (/chat|image/.test(name)) return null;
  return families.find(({ names }) => names.test(name))?.efforts(versionOf(name)) ?? null;
}

/** What OpenRouter looks for first among the hosts of a model, told by the end of its name. */
const hostWishes = [
  { id: 'nitro', label: 'Nitro' },
  { id: 'floor', label: 'Floor' },
];

/** The efforts of a model whose server lists what it may be sent. */
export function readEfforts(listed: Fields): string[] | undefined {
  const { supported_parameters: parameters, capabilities, thinking } = listed;
  if (Array.isArray(parameters)) {
    return parameters.includes('reasoning_effort') ? usualEfforts : undefined;
  }
  const { effort } = asFields(capabilities);
  if (isRecord(effort)) return allEfforts.filter((id) => asFields(effort[id]).supported === true);
  return thinking === true ? usualEfforts : undefined;
}

/** What can be wished of a model besides its name. */
export function withLevels(url: string, option: ModelOption): ModelOption {
  if (option.efforts) return option;
  const efforts = guessEfforts(option.id);
  if (efforts) return { ...option, efforts };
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
