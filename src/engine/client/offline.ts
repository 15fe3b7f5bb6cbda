import { EngineError } from '../errors';

// True while the engine cannot be reached. All clients of the page share this flag, because they
// use the same engine.
let isOffline = false;

export function setOfflineMode(flag: boolean): void {
  isOffline = flag;
}

/**
 * Throws in offline mode. Only the session check is still sent, because it detects when the
 * engine is reachable again.
 */
export function assertOnline(path: string): void {
  if (isOffline && path !== '/api/auth/session') {
    throw new EngineError('Offline: no verified engine session', 0, 'offline_mode', true);
  }
}
