import { asNumber, asTrue, isRecord } from '../../../engine/records/coerce';
import { shortText } from '../../../engine/session';

/** The status endpoint of the bridge app on this computer. */
export const BRIDGE_STATUS_URL = 'http://127.0.0.1:47891/status';
const BRIDGE_PROBE_TIMEOUT_MS = 900;

export type BridgePlatform = 'mobile' | 'mac' | 'other';

/** The status that the bridge app on this Mac reports. */
export interface BridgeLocalStatus {
  version: string | null;
  deviceName: string | null;
  connected: boolean;
  paused: boolean;
  /** The number of granted macOS permissions, and the number that the app needs. */
  permissionsReady: number;
  permissionsTotal: number;
  /** The start of the SHA-256 hash of the linked account's id. */
  accountSha256Prefix: string | null;
}

export type LocalBridgeState =
  'paused' | 'not-connected' | 'needs-permissions' | 'other-account' | 'ready';

interface NavigatorInfo {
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
}: NavigatorInfo = navigator): BridgePlatform {
  const system = `${hints.platform ?? ''} ${platform}`;
  const isPhone =
    /iphone|ipad|ipod|android/i.test(userAgent) || /iphone|ipad|android/i.test(system);
  if (hints.mobile || isPhone) return 'mobile';
  if (!/mac/i.test(system) && !/macintosh|mac os x/i.test(userAgent)) return 'other';
  // iPads report themselves as a Mac, but have a touchscreen.
  return maxTouchPoints > 1 ? 'mobile' : 'mac';
}

export function parseBridgeLocalStatus(response: unknown): BridgeLocalStatus | null {
  if (!isRecord(response) || response.installed === false) return null;
  const account = shortText(response.accountSha256Prefix, 64);
  return {
    version: shortText(response.version, 24),
    deviceName: shortText(response.deviceName, 80),
    connected: asTrue(response.connected),
    paused: asTrue(response.paused),
    permissionsReady: Math.min(Math.max(asNumber(response.permissionsReady), 0), 2),
    permissionsTotal: asNumber(response.permissionsTotal, 2) || 2,
    accountSha256Prefix:
      account && /^[0-9a-f]{6,64}$/i.test(account) ? account.toLowerCase() : null,
  };
}

/**
 * Returns the unparsed status of the bridge app on this computer, or null if it does not respond
 * in time.
 */
export async function fetchLocalBridgeStatus(
  timeoutMs = BRIDGE_PROBE_TIMEOUT_MS,
): Promise<unknown> {
  const controller = new AbortController();
  const request = async (): Promise<unknown> => {
    const response = await fetch(BRIDGE_STATUS_URL, {
      mode: 'cors',
      credentials: 'omit',
      cache: 'no-store',
      signal: controller.signal,
    });
    return response.ok ? response.json() : null;
  };
  let timer = 0;
  const timeout = new Promise<null>((resolve) => {
    timer = window.setTimeout(() => {
      controller.abort();
      resolve(null);
    }, timeoutMs);
  });
  try {
    return await Promise.race([request(), timeout]);
  } catch {
    return null;
  } finally {
    clearTimeout(timer);
  }
}

export const probeLocalBridge = async (): Promise<BridgeLocalStatus | null> =>
  parseBridgeLocalStatus(await fetchLocalBridgeStatus());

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
