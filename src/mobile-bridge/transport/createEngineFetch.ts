import type { NativePlatform } from '../nativePlatform';
import { requestPairing, saveSession } from '../pairing/redeemPairingCode';
import type { SecureStorage } from '../server/secureStorage';
import { fetchCatalogueFile, isCatalogueFile } from './catalogueFile';
import type { GetStreamUrl } from './createStreamUrl';
import { getApiPath } from './getApiPath';
import { isForbiddenRedirect, parseJsonBody, toResponse } from './nativeResponse';

interface EngineFetchOptions {
  native: NativePlatform;
  storage: SecureStorage;
  /** Resolves to the server of this page when its data is ready. Null if no server is chosen. */
  getPageServer: () => Promise<string | null>;
  getStreamUrl: GetStreamUrl;
  prepareSocket: () => Promise<void>;
  onPairingChanged: () => void;
  pageFetch: typeof fetch;
}

type SentRequest = Record<'method' | 'path' | 'origin' | 'credential', string>;

const isSignIn = (method: string, path: string) =>
  method === 'POST'
    ? /^\/api\/(?:cloud-)?auth\//.test(path)
    : path.startsWith('/api/cloud-auth/qr/status');

const createSignedOutResponse = (path: string): Response =>
  path === '/api/auth/session'
    ? Response.json({ kind: 'anonymous', authenticated: false })
    : Response.json({ error: 'Choose a server first.', code: 'signed_out' }, { status: 401 });

/**
 * Rejects when the caller aborts. The native request cannot be cancelled and ends by its own
 * timeouts.
 */
function rejectOnAbort<Result>(promise: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(signal.reason);
    if (signal.aborted) onAbort();
    signal.addEventListener('abort', onAbort, { once: true });
    promise.then(resolve, reject).finally(() => signal.removeEventListener('abort', onAbort));
  });
}

/**
 * Creates the replacement for the page's `fetch`. It sends the client's engine requests to the
 * paired server.
 */
export function createEngineFetch(options: EngineFetchOptions): typeof fetch {
  const { native, storage, getPageServer, getStreamUrl, onPairingChanged, pageFetch } = options;

  async function clearEndedSession(
    { method, path, origin, credential }: SentRequest,
    status: number,
  ) {
    // During a sign-in, status 401 refers to the entered code and not to the credential.
    const isRejected = status === 401 && !isSignIn(method, path);
    const isSigningOut = method === 'POST' && path.startsWith('/api/auth/logout');
    if (!isRejected && !isSigningOut) return;
    // `clearDeviceCredential` does nothing if a new pairing has already replaced the credential.
    if (await storage.clearDeviceCredential(origin, credential)) onPairingChanged();
  }

  async function send(request: Request, path: string, isText: boolean): Promise<Response> {
    const origin = await getPageServer();
    if (!origin) return createSignedOutResponse(path);
    const { method } = request;
    const body = new Uint8Array(await request.arrayBuffer());
    if (method === 'POST' && /^\/api\/auth\/pair(?:\?|$)/.test(path)) {
      const response = await requestPairing(native, storage, origin, parseJsonBody({ body }));
      if (response.body.session) onPairingChanged();
      return Response.json(response.body, { status: response.status });
    }

    const headers = Object.fromEntries(request.headers);
    headers.accept ??= 'application/json';
    // The server identifies phones by the user agent, and creates links with the origin.
    Object.assign(headers, { 'user-agent': navigator.userAgent, origin });
    const credential = await storage.getDeviceCredential(origin);
    // Requests a credential in the response instead of a cookie.
    if (isSignIn(method, path)) headers['x-tolva-app'] = '1';
    if (credential) headers.authorization = `Bearer ${credential}`;
    const isReading = method === 'GET';
    const response = await native.http({
      method,
      url: origin + path,
      headers,
      ...(body.length > 0 && { body }),
      connectTimeout: isReading ? 15_000 : 25_000,
      // File uploads take longer than JSON requests.
      readTimeout: isReading ? 20_000 : isText ? 30_000 : 120_000,
      disableRedirects: true,
    });
    if (isForbiddenRedirect(response.status, response.url, origin)) {
      throw new TypeError('The request was redirected to another server.');
    }
    if (credential) await clearEndedSession({ method, path, origin, credential }, response.status);
    if (response.status === 200 && isSignIn(method, path)) {
      const json = parseJsonBody(response);
      if (typeof json.token === 'string' && json.session) {
        const publicData = await saveSession(storage, origin, json);
        onPairingChanged();
        return Response.json(publicData);
      }
    }
    // The client sends this header when it opens the live screen of a computer. It then connects
    // a WebSocket, which cannot wait for a ticket, so the ticket is fetched here.
    const isAboutScreen = response.status === 200 && request.headers.has('x-tolva-live-screen');
    if (isAboutScreen && parseJsonBody(response).wsTicket) await options.prepareSocket();
    return toResponse(response);
  }

  async function openStream(path: string, signal: AbortSignal): Promise<Response> {
    const address = await getStreamUrl(path);
    if (!address) return createSignedOutResponse(path);
    const headers = { accept: 'text/event-stream' };
    return pageFetch(address, { headers, credentials: 'omit', redirect: 'error', signal });
  }

  return async (input, init) => {
    const address = input instanceof Request ? input.url : String(input);
    if (isCatalogueFile(address, init?.method)) return fetchCatalogueFile(native.http, address);
    const path = getApiPath(address);
    if (path === null) return pageFetch(input, init);
    const request = new Request(input, init);
    // Only GET requests are opened as streams. The event stream of a POST response is read as a
    // whole.
    const isStream =
      request.method === 'GET' && request.headers.get('accept')?.includes('text/event-stream');
    const response = isStream
      ? openStream(path, request.signal)
      : send(request, path, !init?.body || typeof init.body === 'string');
    return rejectOnAbort(response, request.signal);
  };
}
