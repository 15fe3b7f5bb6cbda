import { asFields, getText } from '../../base/http/input';

type Group = Record<string, unknown>;

export interface HelperProvider {
  url: string;
  model: string;
  /**
   * Names under which the configuration may store the API key. The first one that is set is used.
   */
  keyNames: string[];
  /** Name of the service that issued the key, shown to the user. */
  keySource: string;
  needsKey: boolean;
}

const CLOUDFLARE = 'https://api.cloudflare.com/client/v4/accounts';
export const workersAiUrl = (account: string): string => `${CLOUDFLARE}/${account}/ai`;

/** Services that can run the helper model. All of them support the Chat Completions protocol. */
const helperProviders: Record<string, (settings: Group) => HelperProvider> = {
  openrouter: (settings) => ({
    url: 'https://openrouter.ai/api/v1',
    model: getText(settings, 'openrouterModel'),
    keyNames: ['decider.openrouterKey', 'openrouter.key'],
    keySource: 'OpenRouter',
    needsKey: true,
  }),
  custom(settings) {
    const url = getText(settings, 'customBaseUrl').replace(/\/+$/, '');
    return {
      url,
      model: getText(settings, 'customModel'),
      keyNames: ['decider.customKey'],
      keySource: URL.canParse(url) ? new URL(url).host : '',
      needsKey: false,
    };
  },
  workersai: (settings) => ({
    url: `${workersAiUrl(getText(settings, 'workersAiAccountId'))}/v1`,
    model: getText(settings, 'workersAiModel'),
    keyNames: ['decider.workersAiToken'],
    keySource: 'Cloudflare',
    needsKey: true,
  }),
};

/** Returns the configured service if it is enabled and complete. */
export function findHelperProvider(
  settings: Group,
  hasKey: (name: string) => boolean,
): HelperProvider | undefined {
  if (settings.enabled !== true) return undefined;
  const id = getText(settings, 'provider');
  const provider = Object.hasOwn(helperProviders, id) ? helperProviders[id]?.(settings) : undefined;
  const isComplete = provider && URL.canParse(provider.url) && provider.model !== '';
  return isComplete && (!provider.needsKey || provider.keyNames.some(hasKey))
    ? provider
    : undefined;
}

export function describeHelperModel(settings: Group, hasKey: (name: string) => boolean): Group {
  const isEnabled = settings.enabled === true;
  const chosen = isEnabled ? getText(settings, 'provider') : 'off';
  const activeProvider = findHelperProvider(settings, hasKey);
  const isCustom = chosen === 'custom';
  return {
    provider: activeProvider || !isEnabled ? chosen : '',
    // Workers AI is not an option in the list: it is active as soon as it is connected.
    ...(chosen !== 'workersai' && { chosen }),
    providers: ['off', 'openrouter', 'custom'],
    configured: activeProvider !== undefined,
    enabled: isEnabled,
    model: getText(settings, isCustom ? 'customModel' : 'openrouterModel'),
    baseUrl: getText(settings, 'customBaseUrl'),
    ...(isCustom && { api: 'chat' }),
    ...(activeProvider?.keyNames.some(hasKey) && { keySource: activeProvider.keySource }),
    jobs: asFields(settings.jobs),
    timeouts: asFields(settings.timeouts),
  };
}
