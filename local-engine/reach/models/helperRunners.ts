import { asFields, textIn } from '../../base/http/input';

type Group = Record<string, unknown>;

export interface Runner {
  url: string;
  model: string;
  /** Where the configuration keeps the key; the first that is there counts. */
  keys: string[];
  /** Whose key it is, in a word. */
  keySource: string;
  needsKey: boolean;
}

const CLOUDFLARE = 'https://api.cloudflare.com/client/v4/accounts';
export const workersAiUrl = (account: string): string => `${CLOUDFLARE}/${account}/ai`;

/** Where the small decisions can be made. All of them take the usual chat requests. */
const runners: Record<string, (settings: Group) => Runner> = {
  openrouter: (settings) => ({
    url: 'https://openrouter.ai/api/v1',
    model: textIn(settings, 'openrouterModel'),
    keys: ['decider.openrouterKey', 'openrouter.key'],
    keySource: 'OpenRouter',
    needsKey: true,
  }),
  custom(settings) {
    const url = textIn(settings, 'customBaseUrl').replace(/\/+$/, '');
    return {
      url,
      model: textIn(settings, 'customModel'),
      keys: ['decider.customKey'],
      keySource: URL.canParse(url) ? new URL(url).host : '',
      needsKey: false,
    };
  },
  workersai: (settings) => ({
    url: `${workersAiUrl(textIn(settings, 'workersAiAccountId'))}/v1`,
    model: textIn(settings, 'workersAiModel'),
    keys: ['decider.workersAiToken'],
    keySource: 'Cloudflare',
    needsKey: true,
  }),
};

/** The helper that is chosen, if it has all that it needs. */
export function findRunner(settings: Group, hasKey: (name: string) => boolean): Runner | undefined {
  if (settings.enabled !== true) return undefined;
  const id = textIn(settings, 'provider');
  const runner = Object.hasOwn(runners, id) ? runners[id]?.(settings) : undefined;
  const isComplete = runner && URL.canParse(runner.url) && runner.model !== '';
  return isComplete && (!runner.needsKey || runner.keys.some(hasKey)) ? runner : undefined;
}

export function describeHelper(settings: Group, hasKey: (name: string) => boolean): Group {
  const isEnabled = settings.enabled === true;
  const chosen = isEnabled ? textIn(settings, 'provider') : 'off';
  const runner = findRunner(settings, hasKey);
  const isCustom = chosen === 'custom';
  return {
    provider: runner || !isEnabled ? chosen : '',
    // That one is no choice of the list: it works as soon as it is connected.
    ...(chosen !== 'workersai' && { chosen }),
    providers: ['off', 'openrouter', 'custom'],
    configured: runner !== undefined,
    enabled: isEnabled,
    model: textIn(settings, isCustom ? 'customModel' : 'openrouterModel'),
    baseUrl: textIn(settings, 'customBaseUrl'),
    ...(isCustom && { api: 'chat' }),
    ...(runner?.keys.some(hasKey) && { keySource: runner.keySource }),
    jobs: asFields(settings.jobs),
    timeouts: asFields(settings.timeouts),
  };
}
