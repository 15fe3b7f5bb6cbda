import { askEngine } from '../../engine/client/engineFetch';
import { asRecord, asTrue, nonEmptyText } from '../../engine/records/coerce';
import { hasDesktopDictation } from './desktopDictation';

/** Who turns speech into text: null for nobody, undefined when the engine does not tell. */
export type Listener = string | null | undefined;

interface SttService {
  /** Text may appear while the user still speaks. */
  isLive: boolean;
  listener: Listener;
}

const STATUS_TIMEOUT_MS = 2000;
const STATUS_LASTS_MS = 60_000;
let known: { service: SttService; at: number } | null = null;

/** The settings for which the answer holds. */
let settings: object | null = null;

export function forgetSttService(): void {
  known = null;
}

/** Whoever changes the settings may have connected a service, or taken it away. */
export function noticeSettings(now: object | null): void {
  if (now !== settings) forgetSttService();
  settings = now;
}

/** Without a service the desktop app hears, where the page runs in it. */
const nobody = () => (hasDesktopDictation() ? 'Tolva.app' : null);

async function askStatus(): Promise<SttService> {
  const { ok, body } = await askEngine('/api/tolva-stt/status', {}, STATUS_TIMEOUT_MS);
  if (!ok) return { isLive: false, listener: undefined };
  const { streamingChunks, service } = asRecord(body);
  return {
    isLive: asTrue(streamingChunks),
    listener: service === null ? nobody() : (nonEmptyText(service) ?? undefined),
  };
}

/** A failure counts as an answer too, so that a slow engine is not asked at each press. */
export async function getSttService(): Promise<SttService> {
  const at = Date.now();
  if (known && at - known.at < STATUS_LASTS_MS) return known.service;
  const service = await askStatus();
  known = { service, at };
  return service;
}
