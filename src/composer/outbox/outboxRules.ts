import type { EngineValues } from '../../shell/engineState/types';

export interface ConnectionState
  extends Pick<EngineValues, 'authPhase' | 'livePhase' | 'liveRetry'> {
  /** The engine runs on this computer and needs no network. */
  isLoopback: boolean;
  browserOnline: boolean;
  /** The last attempt to send did not reach the engine. */
  hasFailedLately: boolean;
}

/** Returns true if new messages have to wait on this device. */
export function isTreatedAsOffline(connection: ConnectionState): boolean {
  const { authPhase, livePhase, liveRetry, isLoopback, browserOnline, hasFailedLately } =
    connection;
  if (hasFailedLately || authPhase === 'offline') return true;
  if (isLoopback) return livePhase === 'retrying' && liveRetry >= 2;
  return !browserOnline || livePhase === 'offline' || livePhase === 'retrying';
}

/** Returns true if an attempt to send can succeed. */
export const isReachable = ({ authPhase, livePhase, isLoopback, browserOnline }: ConnectionState) =>
  authPhase === 'connected' &&
  (isLoopback || browserOnline) &&
  livePhase !== 'offline' &&
  livePhase !== 'retrying';
