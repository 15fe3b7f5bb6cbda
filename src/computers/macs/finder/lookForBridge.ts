import { askEngine } from '../../../engine/client/engineFetch';
import { asRecord } from '../../../engine/records/coerce';
import { shortText } from '../../../engine/session';
import { type BridgeVersionInfo, fetchBridgeVersionInfo } from './bridgeVersion';
import { type BridgeLocalStatus, type BridgePlatform, probeLocalBridge } from './detectBridge';
import { sha256HexPure } from './sha256';

async function getSessionAccountId(): Promise<string | null> {
  const { ok, body } = await askEngine('/api/auth/session');
  if (!ok) return null;
  const { accountId, account } = asRecord(body);
  return shortText(accountId, 120) ?? shortText(asRecord(account).id, 120);
}

async function digest(text: string): Promise<string> {
  if (!globalThis.crypto?.subtle) return sha256HexPure(text);
  const bytes = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  return Array.from(new Uint8Array(bytes), (byte) => byte.toString(16).padStart(2, '0')).join('');
}

/** By this the bridge names its account without telling it to every page. */
export async function accountHashPrefix(accountId: string | null): Promise<string | null> {
  if (!accountId) return null;
  return digest(accountId).then(
    (hash) => hash.slice(0, 12),
    () => null,
  );
}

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
  return { local, latest, prefix: local && (await accountHashPrefix(accountId)) };
}
