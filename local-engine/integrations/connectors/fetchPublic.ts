import { type ClientRequest, type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSafely } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import { Readable } from 'node:stream';
import { isLocalAddress } from './localAddresses';
import { createFilteredLookup, privateNetworkError } from './outgoingRequest';

const REDIRECTS = [301, 302, 303, 307, 308];
const WITHOUT_BODY = [204, 205, 304];
/**
 * The default headers of `fetch`, but without compression, because responses are not unpacked
 * here.
 */
const defaultHeaders = { accept: '*/*', 'accept-encoding': 'identity', 'user-agent': 'node' };

function toResponse(message: IncomingMessage): Response {
  const headers = new Headers();
  for (const [name, values] of Object.entries(message.headersDistinct)) {
    for (const value of values ?? []) headers.append(name, value);
  }
  const { statusCode: status = 502, statusMessage: statusText } = message;
  const isEmpty = WITHOUT_BODY.includes(status);
  if (isEmpty) message.resume();
  const body = isEmpty ? null : (Readable.toWeb(message) as ReadableStream<Uint8Array>);
  return new Response(body, { status, statusText, headers });
}

/** The same limit as in Node's own `fetch`. */
const IDLE_TIMEOUT_MS = 5 * 60_000;

function destroyOnAbort(signal: AbortSignal, stream: IncomingMessage | ClientRequest): void {
  const destroy = () => void stream.destroy(signal.reason);
  signal.addEventListener('abort', destroy);
  stream.once('close', () => signal.removeEventListener('abort', destroy));
}

/**
 * Creates a `fetch` that resolves host names with `lookup`, so that the checked address is the
 * one it connects to. It follows no redirects.
 */
export const fetchWithLookup =
  (lookup: LookupFunction, idleTimeoutMs = IDLE_TIMEOUT_MS): typeof fetch =>
  async (address, init) => {
    const request = new Request(address, init);
    const { method, redirect } = request;
    // The caller's signal is preferred: `request.signal` can be garbage-collected with `request`
    // while the response is still arriving, and would then abort nothing.
    const signal = init?.signal ?? request.signal;
    const url = new URL(request.url);
    const host = url.hostname.replace(/^\[|\]$/g, '');
    if (isIP(host) !== 0 && isLocalAddress(host)) throw privateNetworkError();
    const body = request.body && Buffer.from(await request.arrayBuffer());
    signal.throwIfAborted();
    const headers = { ...defaultHeaders, ...Object.fromEntries(request.headers) };
    const message = await new Promise<IncomingMessage>((resolve, reject) => {
      const send = url.protocol === 'http:' ? requestPlain : requestSafely;
      const timeout = idleTimeoutMs;
      const outgoing = send(url, { method, headers, lookup, timeout }, (incoming) => {
        destroyOnAbort(signal, incoming);
        resolve(incoming);
      });
      destroyOnAbort(signal, outgoing);
      outgoing.on('timeout', () => outgoing.destroy(new Error('The server stopped responding.')));
      const fail = (cause: Error) =>
        reject(signal.aborted ? cause : new TypeError('fetch failed', { cause }));
      outgoing.on('error', fail).end(body);
    });
    if (redirect === 'error' && REDIRECTS.includes(message.statusCode ?? 0)) {
      message.destroy();
      throw new TypeError('The server redirects to another address.');
    }
    return toResponse(message);
  };

export const lookupPublic = createFilteredLookup(isLocalAddress);

/**
 * A `fetch` that only connects to public addresses. The address is checked when it connects,
 * because a DNS record can change after an earlier check.
 */
export const fetchPublic = fetchWithLookup(lookupPublic);
