import type { NativePlatform } from '../nativePlatform';

export type BrowserSurface = 'web' | 'electron';

const detectSurface = (): BrowserSurface =>
  /electron/i.test(navigator.userAgent) ? 'electron' : 'web';

const doNothing = async () => {};

/**
 * Sends only the request that checks whether a server responds. To sign in to another server, the
 * user opens that server's page.
 */
async function http({ url, headers, readTimeout }: Parameters<NativePlatform['http']>[0]) {
  if (!url.endsWith('/api/health'))
    throw new Error('Only /api/health can be requested in a browser.');
  const response = await fetch(url, {
    headers: { accept: headers.accept ?? '*/*' },
    credentials: 'omit',
    redirect: 'error',
    signal: AbortSignal.timeout(readTimeout),
  });
  const body = new Uint8Array(await response.arrayBuffer());
  return { status: response.status, url: response.url, headers: {}, body };
}

function createMemoryFiles(): NativePlatform['files'] {
  const files = new Map<string, string>();
  const write = async (path: string, content: string) => void files.set(path, content);
  const read = async (path: string) => {
    const content = files.get(path);
    if (content === undefined) throw new Error('No such file.');
    return content;
  };
  return {
    makeFolder: doNothing,
    writeBase64: write,
    writeText: write,
    readBase64: read,
    readText: read,
    list: async (folder) =>
      [...files.keys()]
        .filter((path) => path.startsWith(`${folder}/`))
        .map((path) => path.slice(folder.length + 1)),
  };
}

/**
 * Replaces the phone's secure storage and fingerprint reader, which browsers do not have. Secrets
 * are kept in memory until the page closes.
 */
function createPlugin(): NativePlatform['plugin'] {
  const secrets = new Map<string, string>();
  return {
    secureSet: async ({ key, value }) => secrets.set(key, value),
    secureGet: async ({ key }) => ({ value: secrets.get(key) ?? null }),
    secureDelete: async ({ key }) => secrets.delete(key),
    biometricStatus: async () => ({ available: false, biometryType: 'none' }),
    authenticateBiometric: async () => ({
      ok: false,
      fallbackRequired: true,
      reason: 'web_surface_reauth',
    }),
    getPendingSharedItems: async () => ({ items: [] }),
    acknowledgeSharedItem: doNothing,
  };
}

/** Creates the object that replaces the phone app's native functions in browsers. */
export function createBrowserPlatform() {
  return {
    platform: detectSurface(),
    http,
    plugin: createPlugin(),
    onAppState: () => {},
    network: {
      status: async () => {
        const connected = navigator.onLine;
        return { connected, connectionType: connected ? 'unknown' : 'none' };
      },
      onChange: () => {},
    },
    files: createMemoryFiles(),
    haptics: { impact: doNothing, notify: doNothing },
    share: {
      canShare: async () => ({ value: typeof navigator.share === 'function' }),
      share: async (payload: ShareData) => navigator.share(payload),
    },
  };
}
