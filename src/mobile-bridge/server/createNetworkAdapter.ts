import type { NativePlatform } from '../nativePlatform';
import type { SecureStorage } from './secureStorage';
import { getDefaultServerPresets, validateTolvaServerOrigin } from './serverOrigin';
import { verifyServerEndpoint } from './verifyServerEndpoint';

const CONNECTION_TYPES = ['wifi', 'cellular', 'none'];

export interface NetworkSnapshot {
  connected: boolean;
  connectionType: string;
  /** Null if the server has not been checked. */
  serverReachable: boolean | null;
  checkedAt: number;
  activeOrigin: string | null;
  lastErrorCode?: string;
}

type Listener = (snapshot: NetworkSnapshot) => void;

/** Monitors the phone's connection and whether the server responds. */
export function createNetworkAdapter(
  { http, network, onAppState }: Pick<NativePlatform, 'http' | 'network' | 'onAppState'>,
  storage: SecureStorage,
) {
  const listeners = new Set<Listener>();
  let running: Promise<void> | null = null;
  let latest: NetworkSnapshot = {
    connected: navigator.onLine,
    connectionType: 'unknown',
    serverReachable: null,
    checkedAt: Date.now(),
    activeOrigin: null,
  };

  const verify = (rawOrigin: string) => verifyServerEndpoint(http, storage, rawOrigin);

  function publish(snapshot: NetworkSnapshot): void {
    latest = snapshot;
    for (const listener of listeners) {
      try {
        listener(snapshot);
      } catch {
        // The error is ignored, so that the other listeners are still called.
      }
    }
  }

  async function readConnection() {
    try {
      const { connected, connectionType: type } = await network.status();
      return { connected, connectionType: CONNECTION_TYPES.includes(type) ? type : 'unknown' };
    } catch {
      const connected = navigator.onLine;
      return { connected, connectionType: connected ? 'unknown' : 'none' };
    }
  }

  async function checkNetwork(): Promise<void> {
    const connection = await readConnection();
    const activeOrigin = await storage.getServerOrigin();
    const check = connection.connected && activeOrigin ? await verify(activeOrigin) : null;
    publish({
      ...connection,
      serverReachable: check?.ok ?? (connection.connected ? null : false),
      checkedAt: Date.now(),
      activeOrigin,
      ...(check?.errorCode && { lastErrorCode: check.errorCode }),
    });
  }

  function refresh(): Promise<void> {
    running ??= checkNetwork().finally(() => {
      running = null;
    });
    return running;
  }

  const refreshInBackground = () => void refresh();
  network.onChange(refreshInBackground);
  onAppState((isActive) => isActive && refreshInBackground());
  window.addEventListener('online', refreshInBackground);
  window.addEventListener('offline', refreshInBackground);

  return {
    validateOrigin: validateTolvaServerOrigin,
    getPresets: getDefaultServerPresets,
    verifyServerEndpoint: verify,
    async getStatus(): Promise<NetworkSnapshot> {
      await refresh();
      return latest;
    },
    onTransition(listener: Listener): () => void {
      listeners.add(listener);
      listener(latest);
      return () => listeners.delete(listener);
    },
  };
}
