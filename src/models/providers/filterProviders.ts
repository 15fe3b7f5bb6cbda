import type { ProviderInstance } from '../../engine/records/providerTypes';
import { isInstanceReady, isOwnReadyInstance, isPractice } from '../instances';

const popularProviders =
  /claude|codex|chatgpt|grok|gemini|openrouter|openai|anthropic|xai|kimi|qwen|deepseek|ollama|lm.studio/i;
const getSearchName = ({ instanceId, displayName }: ProviderInstance) =>
  `${instanceId} ${displayName}`;

/** The connected accounts of the user, without free models and the practice model. */
export const getConnectedProviders = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.filter((one) => isOwnReadyInstance(one) && !isPractice(one));

/** Ready accounts come first, then the order is alphabetical. */
export const sortProviders = (instances: ProviderInstance[]): ProviderInstance[] =>
  instances.toSorted(
    (one, other) =>
      Number(isInstanceReady(other)) - Number(isInstanceReady(one)) ||
      one.displayName.localeCompare(other.displayName, 'ru'),
  );

/** Returns the providers that are listed first: the popular ones and the user's own servers. */
export function getMainProviders(sorted: ProviderInstance[]): ProviderInstance[] {
  const isMain = (one: ProviderInstance) =>
    one.url !== undefined || popularProviders.test(getSearchName(one));
  const known = sorted.filter(isMain).slice(0, 8);
  return known.length > 0 ? known : sorted.slice(0, 6);
}

/** The provider that is suggested to users who have none. */
export const pickProviderToConnect = (sorted: ProviderInstance[]): ProviderInstance | undefined =>
  sorted.find((one) => !one.readOnly && /claude|codex|chatgpt/i.test(getSearchName(one))) ??
  sorted.find((one) => !one.readOnly) ??
  sorted[0];
