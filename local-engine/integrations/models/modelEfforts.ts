import { asFields, type Fields, isRecord } from '../../base/http/input';
import type { ModelSelection } from '../../wire';
import type { ModelOption } from './modelServer';

const standardEfforts = ['low', 'medium', 'high'];
const allEfforts = [...standardEfforts, 'xhigh', 'max'];

/** Reads the version number in a model name. A release date is not a version. */
export const modelVersionOf = (id: string): number =>
  Number(/\d+([.-]\d{1,2}(?!\d))?/.exec(id)?.[0].replace('-', '.') ?? 0);

/**
 * Model families that accept a reasoning effort from a certain version on. Most model lists do
 * not report this.
 */
const families: { names: RegExp; efforts: (version: number) => string[] | null }[] = [
  { names: /^gpt-oss/, efforts: () => standardEfforts },
  { names: /^o\d/, efforts: () => standardEfforts },
  { names: /^gpt-/, efforts: (at) => (at < 5 ? null : at < 5.6 ? standardEfforts : allEfforts) },
  { names: /^claude-/, efforts: (at) => (at < 5 ? null : allEfforts) },
  { names: /^gemini-/, efforts: (at) => (at < 2.5 ? null : standardEfforts) },
  { names: /^deepseek-(v[4-9]|v\d\d|flash)/, efforts: () => ['low', 'high', 'max'] },
];

function guessEfforts(id: string): string[] | null {
  const name = id.toLowerCase().replace(/^.*\//, '');
  if (/chat|image/.test(name)) return null;
  return families.find(({ names }) => names.test(name))?.efforts(modelVersionOf(name)) ?? null;
}

/** Suffixes of model names by which OpenRouter chooses the host: the fastest or the cheapest. */
const openRouterVariants = [
  { id: 'nitro', label: 'Nitro' },
  { id: 'floor', label: 'Floor' },
];

/** Returns the reasoning efforts that a model list reports, or undefined if it reports none. */
export function readEfforts(listed: Fields): string[] | undefined {
  const { supported_parameters: parameters, capabilities, thinking } = listed;
  if (Array.isArray(parameters)) {
    return parameters.includes('reasoning_effort') ? standardEfforts : undefined;
  }
  const { effort } = asFields(capabilities);
  if (isRecord(effort)) return allEfforts.filter((id) => asFields(effort[id]).supported === true);
  return thinking === true ? standardEfforts : undefined;
}

/** Adds the reasoning efforts of a model or, at OpenRouter, the variants of its name. */
export function withEffortsOrVariants(url: string, option: ModelOption): ModelOption {
  if (option.efforts) return option;
  const efforts = guessEfforts(option.id);
  if (efforts) return { ...option, efforts };
  const hasHosts = new URL(url).hostname === 'openrouter.ai' && !option.id.includes(':');
  return hasHosts ? { ...option, variants: openRouterVariants } : option;
}

/**
 * Returns the model name and the reasoning effort to send. Choices that the model does not
 * support are left out.
 */
export function resolveModelSelection(option: ModelOption, { effort, variant }: ModelSelection) {
  const isKnown = option.variants?.some(({ id }) => id === variant);
  return {
    name: isKnown ? `${option.id}:${variant}` : option.id,
    effort: option.efforts?.find((id) => id === effort),
  };
}
