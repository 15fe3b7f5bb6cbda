import type { NativePlatform } from '../native';

/** Where the page runs if not in the phone app. */
export type BrowserSurface = 'web' | 'electron';

const readSurface = (): BrowserSurface =>
  /electron/i.test(navigator.userAgent) ? 'electron' : 'web';

const nothing = async () => {};

/** Only asks whether a server is well: signing in there is up to its own page. */
async function http({ url, headers, readTimeout }: Parameters<NativePlatform['http']>[0]) {
  if (!url.endsWith('/api/health')) throw new Error('Browsers ask nothing else.');
  const answer = await fetch(url, {
    headers: { accept: headers.accept ?? '*/*' },
    credentials: 'omit',
    redirect: 'error',
    signal: AbortSignal.timeout(readTimeout),
  });
  const body = new Uint8Array(await answer.arrayBuffer());
  return { status: answer.status, url: answer.url, headers: {}, body };
}

/** Holds files for as long as the page. */
function createMemoryFiles(): NativePlatform['files'] {
  const files = new Map<string, string>();
  const write = async (path: string, content: string) => void files.set(path, content);
  const read = async (path: string) => {
    const content = files.get(path);
    if (content === undefined) throw new Error('No such file.');
    return content;
  };
  return {
    makeFolder: nothing,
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

/** The phone's safe, which lasts here as long as the page, and what only phones have. */
function createPlugin(): NativePlatform['plugin'] {
  const safe = new Map<string, string>();
  return {
    secureSet: async ({ key, value }) => safe.set(key, value),
    secureGet: async ({ key }) => ({ value: safe.get(key) ?? null }),
    secureDelete: async ({ key }) => safe.delete(key),
    biometricStatus: async () => ({ available: false, biometryType: 'none' }),
    authenticateBiometric: async () => ({
      ok: false,
      fallbackRequired: true,
      reason: 'web_surface_reauth',
    }),
    getPendingSharedItems: async () => ({ items: [] }),
    acknowledgeSharedItem: nothing,
  };
}

/** What stands in a browser for the parts of a phone. */
export function createBrowserPlatform() {
  return {
    platform: readSurface(),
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
    haptics: { impact: nothing, notify: nothing },
    share: {
      canShare: async () => ({ value: typeof navigator.share === 'function' }),
      share: async (payload: ShareData) => navigator.share(payload),
    },
  };
}
