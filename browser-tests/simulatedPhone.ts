/*
 * Lets the phone version of the page run in a desktop browser against the test engine. One half
 * lives in the test process and holds the secure storage, the HTTP client and the online switch;
 * the other is a script in the page that offers them as the native platform. The page believes it
 * talks to public HTTPS addresses, and both halves swap these for the engine's own address. Attach
 * the phone to a context before opening a page, because the script takes effect only on later
 * loads.
 */
import type { BrowserContext } from '@playwright/test';
import { originScopeHash } from '../src/mobile-bridge/server/originScopeHash';
import type { TestEngine } from './engine';

/** Two public HTTPS addresses of the engine. The phone app accepts no others. */
export const SERVER_URL = 'https://desk.example.org';
export const OTHER_SERVER_URL = 'https://study.example.org';
const SERVER_URLS = /^https:\/\/(?:desk|study)\.example\.org(?=\/)/;

interface PhoneRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  /** Encoded as Base64, as between a real phone and its page. */
  body?: string;
}

/**
 * Simulates the native part of the phone app: its secure storage, its HTTP client and the links
 * that open the app.
 */
export class SimulatedPhone {
  readonly secureStorage = new Map<string, string>();
  /** The addresses of all requests. */
  readonly requestedUrls: string[] = [];
  /**
   * While this is false, requests through the native client fail. The page's own fetch and sockets
   * are not affected.
   */
  isOnline = true;

  constructor(private readonly engine: TestEngine) {}

  /** Pairs the phone as the owner at the engine's own computer. */
  async pair(): Promise<void> {
    const post = (path: string, body: object) =>
      this.engine.send<Record<string, string>>('POST', `/api/auth/${path}`, body);
    const { code } = await post('pairing', { scopes: ['admin', 'client'] });
    // Asks for no cookie, since the phone keeps the token from the answer in its own storage.
    const { token = '' } = await post('pair', { code, label: 'Phone', cookie: false });
    this.secureStorage.set('tolva.mobile.server_origin.v1', SERVER_URL);
    // The key contains a hash of the server's address, so a token is stored for one server and not
    // found for the other.
    this.secureStorage.set(`tolva.mobile.cred.v1:${originScopeHash(SERVER_URL)}`, token);
  }

  async http({ method, url, headers, body }: PhoneRequest) {
    // Recorded before the check, so the list also shows requests that fail.
    this.requestedUrls.push(url);
    if (!this.isOnline || !SERVER_URLS.test(url)) throw new Error('no connection');
    const answer = await fetch(url.replace(SERVER_URLS, this.engine.url), {
      method,
      headers: { ...headers, ...(headers.origin && { origin: this.engine.url }) },
      redirect: 'manual',
      ...(body !== undefined && { body: Buffer.from(body, 'base64') }),
    });
    // Returns the public address that was asked for, so the page never learns the engine's real
    // one. The body travels as Base64, because only plain data can cross into the page.
    return {
      status: answer.status,
      url,
      headers: Object.fromEntries(answer.headers),
      body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
    };
  }

  accessSecureStorage(key: string, change?: { value: string | null }): string | null {
    // Without a change this only reads. A null or empty value deletes the key, and the result is
    // what is stored afterwards.
    if (change?.value) this.secureStorage.set(key, change.value);
    else if (change) this.secureStorage.delete(key);
    return this.secureStorage.get(key) ?? null;
  }

  async attach(context: BrowserContext): Promise<void> {
    await context.exposeFunction('phoneHttp', (request: PhoneRequest) => this.http(request));
    await context.exposeFunction(
      'phoneSecureStorage',
      (key: string, change?: { value: string | null }) => this.accessSecureStorage(key, change),
    );
    // The function is sent as text and cannot see this module, so the pattern and the address go
    // along as plain strings.
    await context.addInitScript(installNativePlatform, [
      SERVER_URLS.source,
      this.engine.url,
    ] as const);
  }
}

/** Runs in the page, before the page's own scripts. */
function installNativePlatform([serverUrls, engineUrl]: readonly [string, string]): void {
  // Embedded frames are left as they are; only the top page gets the native platform.
  if (window !== window.top) return;
  const page = window as unknown as {
    phoneHttp: SimulatedPhone['http'];
    phoneSecureStorage: SimulatedPhone['accessSecureStorage'];
  };
  const { phoneHttp, phoneSecureStorage } = page;
  const doNothing = async () => {};
  const toBase64 = (bytes: Uint8Array) =>
    btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  // Replaces the name resolution of the phone: public addresses lead to the test engine.
  const toEngineUrl = (url: string | URL) => String(url).replace(new RegExp(serverUrls), engineUrl);
  // The originals are kept, because the replacements below would otherwise call themselves.
  const { fetch, EventSource, WebSocket } = window;
  window.fetch = (input, init) =>
    fetch(typeof input === 'string' ? toEngineUrl(input) : input, init);
  window.EventSource = class extends EventSource {
    constructor(url: string | URL, options?: EventSourceInit) {
      super(toEngineUrl(url), options);
    }
  };
  // A proxy leaves the constants of the class, such as WebSocket.OPEN, in reach.
  window.WebSocket = new Proxy(WebSocket, {
    construct(Socket, [url, protocols]) {
      const place = toEngineUrl(String(url).replace('wss:', 'https:'));
      return new Socket(place.startsWith('http:') ? place.replace('http:', 'ws:') : url, protocols);
    },
  });
  // A test opens an app link by firing this event with the link as its detail.
  const openLink = (listener: (link: string) => void) =>
    window.addEventListener('phone-link', (event) => listener((event as CustomEvent).detail));
  Object.assign(window, {
    NativePlatform: {
      platform: 'android',
      // The page hands over raw bytes and gets raw bytes back. Base64 is used only on the way
      // between page and test process.
      async http({ body, ...request }: { body?: Uint8Array } & Omit<PhoneRequest, 'body'>) {
        const answer = await phoneHttp({ ...request, ...(body && { body: toBase64(body) }) });
        const bytes = Uint8Array.from(atob(answer.body), (letter) => letter.charCodeAt(0));
        return { ...answer, body: bytes };
      },
      plugin: {
        secureGet: async ({ key }: { key: string }) => ({ value: await phoneSecureStorage(key) }),
        secureSet: ({ key, value }: { key: string; value: string }) =>
          phoneSecureStorage(key, { value }),
        secureDelete: ({ key }: { key: string }) => phoneSecureStorage(key, { value: null }),
      },
      onAppLink: openLink,
      onAppState: doNothing,
      network: {
        status: async () => ({ connected: true, connectionType: 'wifi' }),
        onChange: doNothing,
      },
      statusBar: { setStyle: doNothing, setBackground: doNothing },
      hideSplash: doNothing,
    },
  });
}
