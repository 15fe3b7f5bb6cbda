import { EngineError } from '../../../engine/errors';
import type { Session } from '../../../engine/records/types';
import type { AuthPhase } from '../types';

export const RECONNECT_GUARD_MS = 5000;

export const isAuthPhaseUnsettled = (phase: AuthPhase) =>
  phase === 'loading' || phase === 'pairing';

export const isSignedIn = (phase: AuthPhase) => phase === 'connected' || phase === 'cloud_cabinet';

export function isWithinReconnectGuard(phase: AuthPhase, lastConnectAt: number, now: number) {
  return phase === 'connected' && lastConnectAt > 0 && now - lastConnectAt < RECONNECT_GUARD_MS;
}

/**
 * The delay in ms before a rejected request may trigger a session check, or null if no check has
 * to be scheduled.
 */
export function reconnectGuardDelay(
  phase: AuthPhase,
  lastConnectAt: number,
  now: number,
  isPlanned: boolean,
): number | null {
  if (isPlanned || !isWithinReconnectGuard(phase, lastConnectAt, now)) return null;
  return lastConnectAt + RECONNECT_GUARD_MS - now + 50;
}

export const isRefusedSession = (status: number) => status === 401 || status === 403;

/**
 * Returns whether the user stays signed in after an error. Only a rejection by the engine ends
 * the session.
 */
export const keepsSessionOnError = (phase: AuthPhase, status: number) =>
  isSignedIn(phase) && !isRefusedSession(status);

export const isSessionRequest = (path: string) => path.split('?')[0] === '/api/auth/session';

/** Whether the failure means that the engine was unreachable, so that a retry may succeed. */
export function isOfflineError(error: unknown, isDeviceOffline = navigator.onLine === false) {
  if (isDeviceOffline) return true;
  if (error instanceof EngineError) {
    return error.unavailable || [0, 502, 503, 504].includes(error.status);
  }
  const name = (error as { name?: unknown } | null)?.name;
  return error instanceof TypeError || name === 'AbortError' || name === 'TimeoutError';
}

/** An id that differs for each sign-in. */
export function sessionIdentity(session: Session): string {
  if (session.kind === 'session') return `session:${session.id}`;
  if (session.kind === 'cloud_account') return `cloud:${session.id ?? session.accountId}`;
  return session.kind;
}
