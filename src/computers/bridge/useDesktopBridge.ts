import { useCallback, useEffect, useRef, useState } from 'react';
import {
  type DesktopBridgeStatus,
  normalizeBridgeConflict,
  normalizeBridgeStatus,
} from './bridgeStatus';
import { getMacBridge, type MacBridge } from './macBridge';

export interface DesktopBridgeHook {
  bridge: MacBridge | null;
  status: DesktopBridgeStatus | null;
  /** Overrides status fields until the app reports its next status. Null removes the override. */
  setOptimistic: (fields: Partial<DesktopBridgeStatus> | null) => void;
  refresh: () => Promise<DesktopBridgeStatus | null>;
}

export async function resolveOrNull(call: () => unknown): Promise<unknown> {
  try {
    return await call();
  } catch {
    return null;
  }
}

async function readStatus(bridge: MacBridge): Promise<DesktopBridgeStatus> {
  const [response, conflictStatus] = await Promise.all([
    bridge.getStatus(),
    resolveOrNull(() => bridge.getConflictStatus?.()),
  ]);
  const status = normalizeBridgeStatus(response);
  const conflict = normalizeBridgeConflict(conflictStatus);
  const isSettled = status.status === 'switching' || status.status === 'connected';
  return conflict?.conflict && !isSettled ? { ...status, conflict } : status;
}

/**
 * The app sends the details of a conflict with another bridge app only once. Later events only
 * repeat that there is a conflict, so the details are kept here.
 */
function preserveConflict(next: DesktopBridgeStatus, last: DesktopBridgeStatus | null) {
  const isSameConflict = next.status === 'conflict' && !next.conflict && last?.conflict?.conflict;
  return isSameConflict ? { ...next, conflict: last.conflict } : next;
}

/**
 * Returns whether bots can reach this computer through the desktop app. `bridge` and `status` are
 * null in a browser.
 */
export function useDesktopBridge(): DesktopBridgeHook {
  const [bridge] = useState(getMacBridge);
  const [stored, setStored] = useState<DesktopBridgeStatus | null>(null);
  const [optimistic, setOptimistic] = useState<Partial<DesktopBridgeStatus> | null>(null);
  const isMounted = useRef(true);

  const refresh = useCallback(async () => {
    const status = bridge && (await readStatus(bridge).catch(() => null));
    if (status && isMounted.current) setStored(status);
    return status;
  }, [bridge]);

  useEffect(() => {
    if (!bridge) return;
    isMounted.current = true;
    void refresh();
    const stop = bridge.onStatusChange?.((response) => {
      setStored((last) => preserveConflict(normalizeBridgeStatus(response), last));
      setOptimistic(null);
    });
    window.addEventListener('focus', refresh);
    return () => {
      isMounted.current = false;
      if (typeof stop === 'function') stop();
      window.removeEventListener('focus', refresh);
    };
  }, [bridge, refresh]);

  const status = stored && optimistic ? { ...stored, ...optimistic } : stored;
  return { bridge, status, setOptimistic, refresh };
}
