import { asNumber, asTrue, isRecord } from '../../../engine/records/coerce';
import { shortText } from '../../../engine/session';

/** Only the bridge app itself answers here, on the machine that the page is open on. */
export const BRIDGE_STATUS_URL = 'http://127.0.0.1:47891/status';
const BRIDGE_PROBE_TIMEOUT_MS = 900;

export type BridgePlatform = 'mobile' | 'mac' | 'other';

/** What the bridge app on this Mac says of itself. */
export interface BridgeLocalStatus {
  version: string | null;
  deviceName: string | null;
  connected: boolean;
  paused: boolean;
  /** How many of the macOS permissions it holds, of how many it needs. */
  permissionsReady: number;
  permissionsTotal: number;
  /** The start of the digest of the account that it is linked to. */
  accountSha256Prefix: string | null;
}

export type LocalBridgeState =
  'paused' | 'not-connected' | 'needs-permissions' | 'other-account' | 'ready';

interface BrowserFacts {
  userAgent?: string;
  platform?: string;
  maxTouchPoints?: number;
  userAgentData?: { platform?: string; mobile?: boolean };
}

export function detectBridgePlatform({
  userAgent = '',
  platform = '',
  maxTouchPoints = 0,
  userAgentData: hints = {},
}: BrowserFacts = navigator): BridgePlatform {
  const system = `${hints.platform ?? ''} ${platform}`;
  const isPhone =
    /iphone|ipad|ipod|android/i.test(userAgent) || /iphone|ipad|android/i.test(system);
  if (hints.mobile || isPhone) return 'mobile';
  if (!/mac/i.test(system) && !/macintosh|mac os x/i.test(userAgent)) return 'other';
  // Tablets present themselves as a Mac.
  return maxTouchPoints > 1 ? 'mobile' : 'mac';
}

export function parseBridgeLocalStatus(answer: unknown): BridgeLocalStatus | null {
  if (!isRecord(answer) || answer.installed === false) return null;
  const account = shortText(answer.accountSha256Prefix, 64);
  return {
    version: shortText(answer.version, 24),
    deviceName: shortText(answer.deviceName, 80),
    connected: asTrue(answer.connected),
    paused: asTrue(answer.paused),
    permissionsReady: Math.min(Math.max(asNumber(answer.permissionsReady), 0), 2),
    permissionsTotal: asNumber(answer.permissionsTotal, 2) || 2,
    accountSha256Prefix:
      account && /^[0-9a-f]{6,64}$/i.test(account) ? account.toLowerCase() : null,
  };
}

/** What the bridge app on this machine answers; null when none does in time. */
export async function askLocalBridge(timeoutMs = BRIDGE_PROBE_TIMEOUT_MS): Promise<unknown> {
  const limit = new AbortController();
  const ask = async (): Promise<unknown> => {
    const answer = await fetch(BRIDGE_STATUS_URL, {
      mode: 'cors',
      credentials: 'omit',
      cache: 'no-store',
      signal: limit.signal,
    });
    return answer.ok ? answer.json() : null;
  };
  let timer = 0;
  const patience = new Promise<null>((resolve) => {
    timer = window.setTimeout(() => {
      limit.abort();
      resolve(null);
    }, timeoutMs);
  });
  try {
    return await Promise.race([ask(), patience]);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
  }
}

export const probeLocalBridge = async (): Promise<BridgeLocalStatus | null> =>
  parseBridgeLocalStatus(await askLocalBridge());

export function localBridgeState(
  status: BridgeLocalStatus,
  accountPrefix: string | null,
): LocalBridgeState {
  if (status.paused) return 'paused';
  if (!status.connected) return 'not-connected';
  if (status.permissionsReady < Math.min(2, status.permissionsTotal)) return 'needs-permissions';
  const linked = status.accountSha256Prefix;
  return accountPrefix && linked && linked !== accountPrefix ? 'other-account' : 'ready';
}
