import { EngineError } from '../errors';

// All clients of the page share this flag, because they use the same engine.
let isOffline = false;

export function setOfflineMode(flag: boolean): void {
  isOffline = flag;
}

/** Throws in offline mode. Only the session check may pass: it detects that the engine is back. */
export function assertOnline(path: string): void {
  if (isOffline && path !== '/api/auth/session') {
    throw new EngineError('Offline: no verified engine session', 0, 'offline_mode', true);
  }
}
