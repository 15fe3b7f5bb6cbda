import { fetchEngineJson } from '../../../engine/client/engineFetch';
import { asRecord } from '../../../engine/records/coerce';
import { shortText } from '../../../engine/session';
import { sha256Hex } from '../../../engine/sha256Hex';
import { type BridgeVersionInfo, fetchBridgeVersionInfo } from './bridgeVersion';
import { type BridgeLocalStatus, type BridgePlatform, probeLocalBridge } from './detectBridge';

async function getSessionAccountId(): Promise<string | null> {
  const { ok, body } = await fetchEngineJson('/api/auth/session');
  if (!ok) return null;
  const { accountId, account } = asRecord(body);
  return shortText(accountId, 120) ?? shortText(asRecord(account).id, 120);
}

/**
 * The bridge app identifies its account by this prefix, so that other pages cannot read the
 * account id.
 */
export const accountHashPrefix = (accountId: string | null): string | null =>
  accountId ? sha256Hex(accountId).slice(0, 12) : null;

export interface BridgeProbe {
  local: BridgeLocalStatus | null;
  latest: BridgeVersionInfo | null;
  /** The hash prefix of the account that is signed in on this page. */
  prefix: string | null;
}

/** Checks for a bridge app on this computer and loads the latest version, in parallel. */
export async function probeBridge(platform: BridgePlatform): Promise<BridgeProbe> {
  const isMac = platform === 'mac';
  const [local, accountId, latest] = await Promise.all([
    isMac ? probeLocalBridge() : null,
    isMac ? getSessionAccountId() : null,
    fetchBridgeVersionInfo(),
  ]);
  return { local, latest, prefix: local && accountHashPrefix(accountId) };
}
