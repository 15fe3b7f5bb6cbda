import { fetchEngineJson } from '../../engine/client/engineFetch';
import { asRecord, asTrue, nonEmptyText } from '../../engine/records/coerce';
import { createStore } from '../../engine/store';
import { hasDesktopDictation } from './desktopDictation';
import { raceTimeout } from './sttClient';

/**
 * The name of the speech service. Null means that there is none, undefined that the engine does
 * not report it.
 */
export type SttServiceName = string | null | undefined;

interface SttService {
  /** The service can transcribe while the user speaks. */
  isLive: boolean;
  serviceName: SttServiceName;
}

/**
 * The microphone starts after this time even if the engine has not reported its speech service. A
 * later response is still cached.
 */
const STATUS_TIMEOUT_MS = 2000;
const STATUS_LIFETIME_MS = 60_000;
const unknownService: SttService = { isLive: false, serviceName: undefined };
const cache = createStore({ service: unknownService, until: 0 });
let latestRequest: Promise<SttService> | null = null;

/** The cached name, for components that were rendered before it was known. */
export const cachedSttServiceName = {
  get: (): SttServiceName => cache.get().service.serviceName,
  subscribe: cache.subscribe,
};

/** The settings for which the cache is valid. */
let lastSettings: object | null = null;

export function resetSttService(): void {
  latestRequest = null;
  cache.set({ service: unknownService, until: 0 });
}

/**
 * Resets the cache when the settings change, because a speech service may have been added or
 * removed.
 */
export function resetSttServiceOnChange(now: object | null): void {
  if (now !== lastSettings) resetSttService();
  lastSettings = now;
}

/**
 * If the engine has no speech service, the desktop app transcribes, provided that the page runs
 * in it.
 */
const getFallbackName = () => (hasDesktopDictation() ? 'Tolva.app' : null);

async function fetchStatus(): Promise<SttService> {
  const { ok, body } = await fetchEngineJson('/api/tolva-stt/status');
  if (!ok) return unknownService;
  const { streamingChunks, service } = asRecord(body);
  return {
    isLive: asTrue(streamingChunks),
    serviceName: service === null ? getFallbackName() : (nonEmptyText(service) ?? undefined),
  };
}

/**
 * Returns the speech service. Failures are cached too, so that a slow engine does not delay every
 * press of the button.
 */
export async function getSttService(): Promise<SttService> {
  const { service, until } = cache.get();
  if (Date.now() < until) return service;
  const request = fetchStatus();
  latestRequest = request;
  const saveResult = (result: SttService) => {
    if (latestRequest === request)
      cache.set({ service: result, until: Date.now() + STATUS_LIFETIME_MS });
    return result;
  };
  const result = await raceTimeout(request, STATUS_TIMEOUT_MS);
  if (result !== 'timeout') return saveResult(result);
  void request.then(saveResult);
  return saveResult(unknownService);
}
