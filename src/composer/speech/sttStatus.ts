import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, asTrue, nonEmptyText } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { hasDesktopDictation } from './desktopDictation';
import { raceTimeout } from './sttClient';

/** Who turns speech into text: null for nobody, undefined when the engine does not tell. */
export type Listener = string | null | undefined;

interface SttService {
  /** Text may appear while the user still speaks. */
  isLive: boolean;
  listener: Listener;
}

/** Nobody waits longer for the microphone. The answer may still come, and counts then. */
const STATUS_TIMEOUT_MS = 2000;
const STATUS_LASTS_MS = 60_000;
const unknown: SttService = { isLive: false, listener: undefined };
const known = createStore({ service: unknown, until: 0 });
let asked: Promise<SttService> | null = null;

/** Who hears, for those who have begun before it was known. */
export const knownListener = {
  get: (): Listener => known.get().service.listener,
  subscribe: known.subscribe,
};

/** The settings for which the answer holds. */
let settings: object | null = null;

export function forgetSttService(): void {
  asked = null;
  known.set({ service: unknown, until: 0 });
}

/** Whoever changes the settings may have connected a service, or taken it away. */
export function noticeSettings(now: object | null): void {
  if (now !== settings) forgetSttService();
  settings = now;
}

/** Without a service the desktop app hears, where the page runs in it. */
const nobody = () => (hasDesktopDictation() ? 'Tolva.app' : null);

async function askStatus(): Promise<SttService> {
  const { ok, body } = await fetchEngineJson('/api/tolva-stt/status');
  if (!ok) return unknown;
  const { streamingChunks, service } = asRecord(body);
  return {
    isLive: asTrue(streamingChunks),
    listener: service === null ? nobody() : (nonEmptyText(service) ?? undefined),
  };
}

/** A failure counts as an answer too, so that a slow engine is not asked at each press. */
export async function getSttService(): Promise<SttService> {
  const { service, until } = known.get();
  if (Date.now() < until) return service;
  const asking = askStatus();
  asked = asking;
  const keep = (answer: SttService) => {
    if (asked === asking) known.set({ service: answer, until: Date.now() + STATUS_LASTS_MS });
    return answer;
  };
  const answer = await raceTimeout(asking, STATUS_TIMEOUT_MS);
  if (answer !== 'timeout') return keep(answer);
  void asking.then(keep);
  return keep(unknown);
}
