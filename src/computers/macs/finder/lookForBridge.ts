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

/** By this the bridge names its account without telling it to every page. */
export const accountHashPrefix = (accountId: string | null): string | null =>
  accountId ? sha256Hex(accountId).slice(0, 12) : null;

export interface BridgeSighting {
  local: BridgeLocalStatus | null;
  latest: BridgeVersionInfo | null;
  /** The account of this page, as the bridge would name it. */
  prefix: string | null;
}

/** Looks for the bridge on this machine and for the version that is offered, both at once. */
export async function lookForBridge(platform: BridgePlatform): Promise<BridgeSighting> {
  const isMac = platform === 'mac';
  const [local, accountId, latest] = await Promise.all([
    isMac ? probeLocalBridge() : null,
    isMac ? getSessionAccountId() : null,
    fetchBridgeVersionInfo(),
  ]);
  return { local, latest, prefix: local && accountHashPrefix(accountId) };
}
