import { EngineError } from '../errors';

// One flag for all clients of the page: they share the engine that is out of reach.
let isOffline = false;

export function setOfflineMode(flag: boolean): void {
  isOffline = flag;
}

/** In offline mode only the session check passes: it is the way back. */
export function assertOnline(path: string): void {
  if (isOffline && path !== '/api/auth/session') {
    throw new EngineError('Offline: no verified engine session', 0, 'offline_mode', true);
  }
}
