import type { BrowserContext } from '@playwright/test';
import { originScopeHash } from '../src/mobile-bridge/server/originScopeHash';
import type { TestEngine } from './engine';

/** Two public names of the engine: phones speak with no other kind. */
export const SERVER = 'https://desk.example.org';
export const OTHER_SERVER = 'https://study.example.org';
const OWN_NAMES = /^https:\/\/(?:desk|study)\.example\.org(?=\/)/;

interface Request {
  method: string;
  url: string;
  headers: Record<string, string>;
  /** Base64, as between a real phone and its page. */
  body?: string;
}

/** What stands outside the page of a phone: its safe, its HTTP client and the links it is sent. */
export class Phone {
  readonly safe = new Map<string, string>();
  /** The addresses that anything was sent to. */
  readonly asked: string[] = [];
  isOnline = true;

  constructor(private readonly engine: TestEngine) {}

  /** The owner at the engine's computer lets the phone in. */
  async pair(): Promise<void> {
    const post = async (path: string, body: object) => {
      const url = `${this.engine.url}/api/auth/${path}`;
      const headers = { 'content-type': 'application/json' };
      return (await fetch(url, { method: 'POST', headers, body: JSON.stringify(body) })).json();
    };
    const { code } = await post('pairing', { scopes: ['admin', 'client'] });
    const { token } = await post('pair', { code, label: 'Phone', cookie: false });
    this.safe.set('tolva.mobile.server_origin.v1', SERVER);
    this.safe.set(`tolva.mobile.cred.v1:${originScopeHash(SERVER)}`, token);
  }

  async http({ method, url, headers, body }: Request) {
    this.asked.push(url);
    if (!this.isOnline || !OWN_NAMES.test(url)) throw new Error('no connection');
    const answer = await fetch(url.replace(OWN_NAMES, this.engine.url), {
      method,
      headers: { ...headers, ...(headers.origin && { origin: this.engine.url }) },
      redirect: 'manual',
      ...(body !== undefined && { body: Buffer.from(body, 'base64') }),
    });
    return {
      status: answer.status,
      url,
      headers: Object.fromEntries(answer.headers),
      body: Buffer.from(await answer.arrayBuffer()).toString('base64'),
    };
  }

  useSafe(key: string, change?: { value: string | null }): string | null {
    if (change?.value) this.safe.set(key, change.value);
    else if (change) this.safe.delete(key);
    return this.safe.get(key) ?? null;
  }

  async plugInto(context: BrowserContext): Promise<void> {
    await context.exposeFunction('phoneHttp', (request: Request) => this.http(request));
    await context.exposeFunction('phoneSafe', (key: string, change?: { value: string | null }) =>
      this.useSafe(key, change),
    );
    await context.addInitScript(placeNativePlatform, [OWN_NAMES.source, this.engine.url] as const);
  }
}

/** Runs in the page, before its own scripts. */
function placeNativePlatform([ownNames, engineUrl]: readonly [string, string]): void {
  if (window !== window.top) return;
  const page = window as unknown as {
    phoneHttp: Phone['http'];
    phoneSafe: Phone['useSafe'];
  };
  const { phoneHttp, phoneSafe } = page;
  const done = async () => {};
  const toBase64 = (bytes: Uint8Array) =>
    btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
  // The name server of this phone.
  const placeOf = (url: string | URL) => String(url).replace(new RegExp(ownNames), engineUrl);
  const { fetch, EventSource, WebSocket } = window;
  window.fetch = (input, init) => fetch(typeof input === 'string' ? placeOf(input) : input, init);
  window.EventSource = class extends EventSource {
    constructor(url: string | URL, options?: EventSourceInit) {
      super(placeOf(url), options);
    }
  };
  window.WebSocket = new Proxy(WebSocket, {
    construct(Socket, [url, protocols]) {
      const place = placeOf(String(url).replace('wss:', 'https:'));
      return new Socket(place.startsWith('http:') ? place.replace('http:', 'ws:') : url, protocols);
    },
  });
  const openLink = (listener: (link: string) => void) =>
    window.addEventListener('phone-link', (event) => listener((event as CustomEvent).detail));
  Object.assign(window, {
    NativePlatform: {
      platform: 'android',
      async http({ body, ...request }: { body?: Uint8Array } & Omit<Request, 'body'>) {
        const answer = await phoneHttp({ ...request, ...(body && { body: toBase64(body) }) });
        const bytes = Uint8Array.from(atob(answer.body), (letter) => letter.charCodeAt(0));
        return { ...answer, body: bytes };
      },
      plugin: {
        secureGet: async ({ key }: { key: string }) => ({ value: await phoneSafe(key) }),
        secureSet: ({ key, value }: { key: string; value: string }) => phoneSafe(key, { value }),
        secureDelete: ({ key }: { key: string }) => phoneSafe(key, { value: null }),
      },
      onAppLink: openLink,
      onAppState: done,
      network: {
        status: async () => ({ connected: true, connectionType: 'wifi' }),
        onChange: done,
      },
      statusBar: { setStyle: done, setBackground: done },
      hideSplash: done,
    },
  });
}
