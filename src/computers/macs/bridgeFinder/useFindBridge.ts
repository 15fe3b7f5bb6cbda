/*
 * Runs the search for the bridge app on request and keeps its last result for the page.
 * `findBridge` loads the account's Macs and probes this computer in parallel, then derives the
 * app's state from both the local status and the account prefix.
 */
import { useState } from 'react';
import { useAction } from '../../../shell/kit/useAction';
import type { ConnectedMacsResult, MacDevice } from '../macDevicesApi';
import type { BridgeVersionInfo } from './bridgeVersion';
import {
  type BridgeLocalStatus,
  type BridgePlatform,
  detectBridgePlatform,
  type LocalBridgeState,
  localBridgeState,
} from './detectBridge';
import { probeBridge } from './probeBridge';

export interface FindBridgeResult {
  platform: BridgePlatform;
  local: BridgeLocalStatus | null;
  state: LocalBridgeState | null;
  computers: MacDevice[];
  latest: BridgeVersionInfo | null;
}

type LoadMacs = () => Promise<Pick<ConnectedMacsResult, 'computers'>>;

export async function findBridge(
  loadMacs: LoadMacs,
  platform = detectBridgePlatform(),
): Promise<FindBridgeResult> {
  // A failed `loadMacs` counts as an empty list, so the probe result still gets through. A
  // rejection of `probeBridge` fails the whole search.
  const [{ computers }, { local, latest, prefix }] = await Promise.all([
    loadMacs().catch(() => ({ computers: [] })),
    probeBridge(platform),
  ]);
  const state = local && localBridgeState(local, prefix);
  return { platform, local, state, computers, latest };
}

/** Searches for the bridge app when the user asks for it. Only one search runs at a time. */
export function useFindBridge(loadMacs: LoadMacs) {
  const { running, run } = useAction();
  const [result, setResult] = useState<FindBridgeResult | null>(null);
  return {
    busy: running !== null,
    result,
    // The earlier result stays in place until the new search has finished.
    run: () => run('find', async () => setResult(await findBridge(loadMacs))),
    clear: () => setResult(null),
  };
}
