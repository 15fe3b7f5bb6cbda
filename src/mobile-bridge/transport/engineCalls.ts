import type { NativePlatform } from '../native';
import { askToPair, keepSession } from '../pairing/redeem';
import type { SecureStorage } from '../server/secureStorage';
import { isForbiddenRedirect, jsonOf, toResponse } from './answers';
import { apiPathOf } from './apiPath';
import { isCatalogueFile, readCatalogueFile } from './catalogueFile';
import type { StreamAddress } from './streamTicket';

interface Options {
  native: NativePlatform;
  storage: SecureStorage;
  /** The server that this page belongs to, as soon as the page may speak with it. */
  serverOfPage: () => Promise<string | null>;
  streamAddress: StreamAddress;
  prepareSocket: () => Promise<void>;
  onPairingChanged: () => void;
  pageFetch: typeof fetch;
}

type Sent = Record<'method' | 'path' | 'origin' | 'credential', string>;

const isSignIn = (method: string, path: string) =>
  method === 'POST'
    ? /^\/api\/(?:cloud-)?auth\//.test(path)
    : path.startsWith('/api/cloud-auth/qr/status');

/** What the engine would say to a browser that it does not know. */
const answerUnpaired = (path: string): Response =>
  path === '/api/auth/session'
    ? Response.json({ kind: 'anonymous', authenticated: false })
    : Response.json({ error: 'Choose a server first.', code: 'signed_out' }, { status: 401 });

/** Lets the caller go when it gives up. The phone's request ends by its own limits. */
function untilAborted<Result>(work: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(signal.reason);
    if (signal.aborted) stop();
    signal.addEventListener('abort', stop, { once: true });
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', stop));
  });
}

/** The page's `fetch`, with which the client reaches the paired server as if it were its own. */
export function createEngineFetch(options: Options): typeof fetch {
  const { native, storage, serverOfPage, streamAddress, onPairingChanged, pageFetch } = options;

  async function forgetEnded({ method, path, origin, credential }: Sent, status: number) {
    // At a sign-in it is the typed code that was refused.
    const isRefused = status === 401 && !isSignIn(method, path);
    const isSigningOut = method === 'POST' && path.startsWith('/api/auth/logout');
    if (!isRefused && !isSigningOut) return;
    // A pairing of the meantime has brought a credential that still counts.
    if (await storage.clearDeviceCredential(origin, credential)) onPairingChanged();
  }

  async function send(request: Request, path: string, isText: boolean): Promise<Response> {
    const origin = await serverOfPage();
    if (!origin) return answerUnpaired(path);
    const { method } = request;
    const body = new Uint8Array(await request.arrayBuffer());
    if (method === 'POST' && /^\/api\/auth\/pair(?:\?|$)/.test(path)) {
      const answer = await askToPair(native, storage, origin, jsonOf({ body }));
      if (answer.body.session) onPairingChanged();
      return Response.json(answer.body, { status: answer.status });
    }

    const headers = Object.fromEntries(request.headers);
    headers.accept ??= 'application/json';
    // The server knows phones by the one, and begins its links with the other.
    Object.assign(headers, { 'user-agent': navigator.userAgent, origin });
    const credential = await storage.getDeviceCredential(origin);
    // Whoever signs in here gets a credential in place of a cookie.
    if (isSignIn(method, path)) headers['x-tolva-app'] = '1';
    if (credential) headers.authorization = `Bearer ${credential}`;
    const isReading = method === 'GET';
    const answer = await native.http({
      method,
      url: origin + path,
      headers,
      ...(body.length > 0 && { body }),
      connectTimeout: isReading ? 15_000 : 25_000,
      // Files take longer than texts on their way to the server.
      readTimeout: isReading ? 20_000 : isText ? 30_000 : 120_000,
      disableRedirects: true,
    });
    if (isForbiddenRedirect(answer.status, answer.url, origin)) {
      throw new TypeError('Something else than the server has answered.');
    }
    if (credential) await forgetEnded({ method, path, origin, credential }, answer.status);
    if (answer.status === 200 && isSignIn(method, path)) {
      const told = jsonOf(answer);
      if (typeof told.token === 'string' && told.session) {
        const seen = await keepSession(storage, origin, told);
        onPairingChanged();
        return Response.json(seen);
      }
    }
    // Only calls about a screen carry this header.
    const isAboutScreen = answer.status === 200 && request.headers.has('x-tolva-live-screen');
    if (isAboutScreen && jsonOf(answer).wsTicket) await options.prepareSocket();
    return toResponse(answer);
  }

  async function openStream(path: string, signal: AbortSignal): Promise<Response> {
    const address = await streamAddress(path);
    if (!address) return answerUnpaired(path);
    const headers = { accept: 'text/event-stream' };
    return pageFetch(address, { headers, credentials: 'omit', redirect: 'error', signal });
  }

  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    if (isCatalogueFile(address, init?.method)) return readCatalogueFile(native.http, address);
    const path = apiPathOf(address);
    if (path === null) return pageFetch(input, init);
    const request = new Request(input, init);
    // One that answers a question comes whole, by the way of the question.
    const isStream =
      request.method === 'GET' && request.headers.get('accept')?.includes('text/event-stream');
    const answer = isStream
      ? openStream(path, request.signal)
      : send(request, path, !init?.body || typeof init.body === 'string');
    return untilAborted(answer, request.signal);
  };
}
