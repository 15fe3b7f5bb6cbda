import type { EngineValues } from '../../shell/engineState/types';

export interface Surroundings extends Pick<EngineValues, 'authPhase' | 'livePhase' | 'liveRetry'> {
  /** The engine is on this machine and needs no network. */
  isLoopback: boolean;
  browserOnline: boolean;
  /** The last attempt to send found no engine. */
  hasFailedLately: boolean;
}

/** Whether new messages wait on the device. */
export function isSeenAsOffline(around: Surroundings): boolean {
  const { authPhase, livePhase, liveRetry, isLoopback, browserOnline, hasFailedLately } = around;
  if (hasFailedLately || authPhase === 'offline') return true;
  if (isLoopback) return livePhase === 'retrying' && liveRetry >= 2;
  return !browserOnline || livePhase === 'offline' || livePhase === 'retrying';
}

/** Whether it is worth an attempt to deliver. */
export const isReachable = ({ authPhase, livePhase, isLoopback, browserOnline }: Surroundings) =>
  authPhase === 'connected' &&
  (isLoopback || browserOnline) &&
  livePhase !== 'offline' &&
  livePhase !== 'retrying';
