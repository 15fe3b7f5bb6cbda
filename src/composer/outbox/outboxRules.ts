import type { Session } from '../../engine/records/types';
import type { EngineValues } from '../../shell/engineState/types';

/** Whose messages these are. Each sign-in has an id of its own; its label outlasts it. */
export const accountOf = (session: Session): string | null =>
  session.kind === 'session' ? session.label : null;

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
