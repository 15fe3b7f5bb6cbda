import type { NativePlatform } from '../native';
import { getDefaultServerPresets, validateTolvaServerOrigin } from './origin';
import { verifyServerEndpoint } from './probe';
import type { SecureStorage } from './secureStorage';

const CONNECTION_TYPES = ['wifi', 'cellular', 'none'];

export interface NetworkSnapshot {
  connected: boolean;
  connectionType: string;
  /** Null where nobody has asked the server. */
  serverReachable: boolean | null;
  checkedAt: number;
  activeOrigin: string | null;
  lastErrorCode?: string;
}

type Listener = (snapshot: NetworkSnapshot) => void;

/** Knows whether the phone has a line, and whether its server answers. */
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
        // The others hear of it all the same.
      }
    }
  }

  async function readLine() {
    try {
      const { connected, connectionType: type } = await network.status();
      return { connected, connectionType: CONNECTION_TYPES.includes(type) ? type : 'unknown' };
    } catch {
      const connected = navigator.onLine;
      return { connected, connectionType: connected ? 'unknown' : 'none' };
    }
  }

  async function look(): Promise<void> {
    const line = await readLine();
    const activeOrigin = await storage.getServerOrigin();
    const check = line.connected && activeOrigin ? await verify(activeOrigin) : null;
    publish({
      ...line,
      serverReachable: check?.ok ?? (line.connected ? null : false),
      checkedAt: Date.now(),
      activeOrigin,
      ...(check?.errorCode && { lastErrorCode: check.errorCode }),
    });
  }

  function refresh(): Promise<void> {
    running ??= look().finally(() => {
      running = null;
    });
    return running;
  }

  const follow = () => void refresh();
  network.onChange(follow);
  onAppState((isActive) => isActive && follow());
  window.addEventListener('online', follow);
  window.addEventListener('offline', follow);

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
