/*
 * Tells the page what to offer for the bridge app on this machine. `recheck` stores what
 * `lookForBridge` finds, and each render derives the step from that and from the forced `connect`
 * that follows a disconnect. A counter shared by all checks lets only the latest one write, and
 * unmounting ends the listener, the timers and any pending write.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { type BridgeLocalStatus, detectBridgePlatform, localBridgeState } from './detectBridge';
import { type BridgeSighting, lookForBridge } from './lookForBridge';

/** The app may report the old link for a moment after its Mac was disconnected. */
const RECHECK_AFTER_DISCONNECT_MS = [1500, 4000];

export type BridgeCtaState =
  'download' | 'connect' | 'other-account' | 'permissions' | 'paused' | 'online';

const states = {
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
  // Without an app there is nothing to connect, so `download` goes ahead of the forced step.
  if (!local) return 'download';
  return isConnectForced ? 'connect' : states[localBridgeState(local, prefix)];
}

const nothingSeen: BridgeSighting = { local: null, latest: null, prefix: null };

export interface LocalBridgeCta {
  auto: Pick<BridgeSighting, 'local' | 'latest'> & { checked: boolean; cta: BridgeCtaState };
  recheck: () => Promise<void>;
  /** Tells that a Mac was taken off the account, which may be this one. */
  afterDisconnect: (label?: string) => void;
  onConnectClick: () => void;
}

/** What the bridge on this machine needs next, looked at whenever the page gets the focus. */
export function useLocalBridgeCta(): LocalBridgeCta {
  const [seen, setSeen] = useState<BridgeSighting | null>(null);
  const [isConnectForced, setConnectForced] = useState(false);
  const lastCheck = useRef(0);
  const timers = useRef<number[]>([]);

  const recheck = useCallback(async () => {
    lastCheck.current += 1;
    const check = lastCheck.current;
    const found = await lookForBridge(detectBridgePlatform());
    // A focus event or timer may have started a newer check during the wait; this older answer
    // must not overwrite it.
    if (check !== lastCheck.current) return;
    setSeen(found);
    // A report of no link confirms the disconnect, so the app's own state decides again.
    if (found.local && !found.local.connected) setConnectForced(false);
  }, []);

  useEffect(() => {
    void recheck();
    window.addEventListener('focus', recheck);
    return () => {
      window.removeEventListener('focus', recheck);
      // Clearing timers cannot stop a check that has already begun, but the raised counter makes
      // it discard its result.
      lastCheck.current += 1;
      timers.current.forEach(clearTimeout);
    };
  }, [recheck]);

  const { local, latest, prefix } = seen ?? nothingSeen;
  const deviceName = local?.deviceName;
  const afterDisconnect = (label?: string) => {
    // Forces `connect` at once, while the app may still report its old link. A missing name on
    // either side counts as this Mac.
    if (local && (!deviceName || !label || deviceName === label)) setConnectForced(true);
    void recheck();
    // A second disconnect replaces the waiting rechecks, so the delays of 1.5 and 4 seconds start
    // again.
    timers.current.forEach(clearTimeout);
    timers.current = RECHECK_AFTER_DISCONNECT_MS.map((delay) => window.setTimeout(recheck, delay));
  };
  return {
    auto: {
      checked: seen !== null,
      local,
      latest,
      cta: bridgeCtaState(local, prefix, isConnectForced),
    },
    recheck,
    afterDisconnect,
    onConnectClick: () => setConnectForced(false),
  };
}
