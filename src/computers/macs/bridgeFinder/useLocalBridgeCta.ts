/*
 * Works out which step with the local bridge app the page should offer. Each check stores a probe,
 * and `bridgeCtaState` turns it into a step during render, unless a disconnect of this Mac forces
 * `connect`. Checks run on mount, on window focus, on request and after a disconnect, and only the
 * newest one may store its result.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { type BridgeLocalStatus, detectBridgePlatform, localBridgeState } from './detectBridge';
import { type BridgeProbe, probeBridge } from './probeBridge';

/** After a disconnect the app may still report the old link for a moment. */
const RECHECK_AFTER_DISCONNECT_MS = [1500, 4000];

export type BridgeCtaState =
  'download' | 'connect' | 'other-account' | 'permissions' | 'paused' | 'online';

const ctaStates = {
  'not-connected': 'connect',
  'needs-permissions': 'permissions',
  paused: 'paused',
  'other-account': 'other-account',
  ready: 'online',
} as const;

export function bridgeCtaState(
  local: BridgeLocalStatus | null,
  prefix: string | null,
  isConnectForced: boolean,
): BridgeCtaState {
  // This test comes first, so a forced `connect` cannot appear while no app answers.
  if (!local) return 'download';
  return isConnectForced ? 'connect' : ctaStates[localBridgeState(local, prefix)];
}

const emptyProbe: BridgeProbe = { local: null, latest: null, prefix: null };

export interface LocalBridgeCta {
  auto: Pick<BridgeProbe, 'local' | 'latest'> & { checked: boolean; cta: BridgeCtaState };
  recheck: () => Promise<void>;
  /**
   * Must be called after a Mac was removed from the account. If it was this Mac, the next step
   * changes.
   */
  afterDisconnect: (label?: string) => void;
  onConnectClick: () => void;
}

/** The next step with the bridge app on this computer, updated whenever the page gets the focus. */
export function useLocalBridgeCta(): LocalBridgeCta {
  const [probe, setProbe] = useState<BridgeProbe | null>(null);
  const [isConnectForced, setConnectForced] = useState(false);
  const lastCheck = useRef(0);
  const timers = useRef<number[]>([]);

  const recheck = useCallback(async () => {
    lastCheck.current += 1;
    const check = lastCheck.current;
    const found = await probeBridge(detectBridgePlatform());
    // Checks can overlap and finish out of order: if check 2 starts while check 1 still waits, the
    // result of check 1 is dropped.
    if (check !== lastCheck.current) return;
    setProbe(found);
    // Once the app itself reports no link, its own state is up to date and the override can go.
    if (found.local && !found.local.connected) setConnectForced(false);
  }, []);

  useEffect(() => {
    void recheck();
    window.addEventListener('focus', recheck);
    return () => {
      window.removeEventListener('focus', recheck);
      // Raising the counter makes a check that is still under way drop its result after unmount.
      lastCheck.current += 1;
      timers.current.forEach(clearTimeout);
    };
  }, [recheck]);

  const { local, latest, prefix } = probe ?? emptyProbe;
  const deviceName = local?.deviceName;
  const afterDisconnect = (label?: string) => {
    // If either name is unknown, the removed Mac is taken to be this one. Only two different names
    // rule it out.
    if (local && (!deviceName || !label || deviceName === label)) setConnectForced(true);
    void recheck();
    timers.current.forEach(clearTimeout);
    timers.current = RECHECK_AFTER_DISCONNECT_MS.map((delay) => window.setTimeout(recheck, delay));
  };
  return {
    auto: {
      checked: probe !== null,
      local,
      latest,
      cta: bridgeCtaState(local, prefix, isConnectForced),
    },
    recheck,
    afterDisconnect,
    onConnectClick: () => setConnectForced(false),
  };
}
