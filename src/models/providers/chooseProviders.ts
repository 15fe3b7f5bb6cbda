import type { ProviderInstance } from '../../engine/records/providerTypes';
import { isInstanceReady, isOwnReadyInstance, isPractice } from '../instances';

const wellKnown =
  /claude|codex|chatgpt|grok|gemini|openrouter|openai|anthropic|xai|kimi|qwen|deepseek|ollama|lm.studio/i;
const nameOf = ({ instanceId, displayName }: ProviderInstance) => `${instanceId} ${displayName}`;

/** The user's own AI: neither a free one nor the practice bot, which only shows what is possible. */
export const connectedProviders = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter((one) => isOwnReadyInstance(one) && !isPractice(one));

/** What can answer comes first, then the names in their order. */
export const sortProviders = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.toSorted(
    (one, other) =>
      Number(isInstanceReady(other)) - Number(isInstanceReady(one)) ||
      one.displayName.localeCompare(other.displayName, 'ru'),
  );

/** The few that most people look for, and servers of the user's own. */
export function mainProviders(sorted: ProviderInstance[]): ProviderInstance[] {
  const isMain = (one: ProviderInstance) => one.url !== undefined || wellKnown.test(nameOf(one));
  const known = sorted.filter(isMain).slice(0, 8);
  return known.length > 0 ? known : sorted.slice(0, 6);
}

/** The one that somebody without any model is led to. */
export const pickProviderToConnect = (sorted: ProviderInstance[]): ProviderInstance | undefined =>
  sorted.find((one) => !one.readOnly && /claude|codex|chatgpt/i.test(nameOf(one))) ??
  sorted.find((one) => !one.readOnly) ??
  sorted[0];
