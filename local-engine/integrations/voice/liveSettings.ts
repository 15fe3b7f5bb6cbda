import { isLocalOrHttpsEndpoint } from '../../../src/engine/keyAddresses';
import { getText, isRecord } from '../../base/http/input';

type Group = Record<string, unknown>;

/** Each service has its own key, so that a key is never sent to another service. */
const keyFields: Record<string, string | undefined> = { azure: 'azureKey', custom: 'customKey' };

/** Moves a new key to the field of the service for which it was entered. */
export function assignLiveKey(change: Group, hasKey: (name: string) => boolean): Group {
  const { live, openai } = change;
  if (!isRecord(live) || live.key === undefined) return change;
  const { key, ...rest } = live;
  const field = keyFields[String(live.provider)];
  if (field) return { ...change, live: { ...rest, [field]: key } };
  // The first OpenAI key is also used for dictation and for reading aloud, so it is stored for
  // all of them.
  const isKnown = openai !== undefined || hasKey('openai.key') || hasKey('live.key');
  return key && live.provider === 'openai' && !isKnown
    ? { ...change, live: rest, openai: { key } }
    : change;
}

/** Describes whether a call can start with the configured service. */
export function describeLiveSettings(live: Group, hasKey: (name: string) => boolean) {
  const hasOwnKey = hasKey('live.key');
  const isReady: Record<string, (() => boolean) | undefined> = {
    openai: () => hasOwnKey || hasKey('openai.key'),
    azure: () =>
      hasKey('live.azureKey') &&
      getText(live, 'azureDeployment') !== '' &&
      isLocalOrHttpsEndpoint(getText(live, 'azureEndpoint')),
    gemini: () => hasKey('tts.geminiKey'),
    elevenlabs: () => hasKey('tts.key'),
    custom: () => isLocalOrHttpsEndpoint(getText(live, 'customEndpoint')),
  };
  const ready = isReady[getText(live, 'provider') || 'openai']?.() ?? false;
  return { ready, configured: ready, keySource: hasOwnKey ? 'live' : '' };
}
