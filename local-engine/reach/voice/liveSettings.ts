import { isRecord, textIn } from '../../base/http/input';

type Group = Record<string, unknown>;

/** Each service keeps a key of its own, so that none is ever sent to another. */
const keyFields: Record<string, string | undefined> = { azure: 'azureKey', custom: 'customKey' };

/** Puts a key that came for a service where that service looks for it. */
export function placeLiveKey(change: Group, hasKey: (name: string) => boolean): Group {
  const { live, openai } = change;
  if (!isRecord(live) || live.key === undefined) return change;
  const { key, ...rest } = live;
  const field = keyFields[String(live.provider)];
  if (field) return { ...change, live: { ...rest, [field]: key } };
  // The first key of OpenAI is also for dictation and for reading aloud.
  const isKnown = openai !== undefined || hasKey('openai.key') || hasKey('live.key');
  return key && live.provider === 'openai' && !isKnown
    ? { ...change, live: rest, openai: { key } }
    : change;
}

/** A key travels only where nobody can read along. */
export function isSafeAddress(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  const isHere = ['127.0.0.1', 'localhost', '[::1]'].includes(hostname);
  return protocol === 'https:' || (protocol === 'http:' && isHere);
}

/** Whether a call can begin with the service that is set. */
export function describeLive(live: Group, hasKey: (name: string) => boolean) {
  const hasOwnKey = hasKey('live.key');
  const isReady: Record<string, (() => boolean) | undefined> = {
    openai: () => hasOwnKey || hasKey('openai.key'),
    azure: () =>
      hasKey('live.azureKey') &&
      textIn(live, 'azureDeployment') !== '' &&
      isSafeAddress(textIn(live, 'azureEndpoint')),
    gemini: () => hasKey('tts.geminiKey'),
    elevenlabs: () => hasKey('tts.key'),
    custom: () => isSafeAddress(textIn(live, 'customEndpoint')),
  };
  const ready = isReady[textIn(live, 'provider') || 'openai']?.() ?? false;
  return { ready, configured: ready, keySource: hasOwnKey ? 'live' : '' };
}
