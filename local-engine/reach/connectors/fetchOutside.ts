import { type ClientRequest, type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSafely } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import { Readable } from 'node:stream';
import { isAround } from './nextDoor';
import { lookupUnless, refusal } from './outsideRequest';

const REDIRECTS = [301, 302, 303, 307, 308];
const WITHOUT_BODY = [204, 205, 304];
/** What `fetch` says of itself; but nobody here unpacks an answer. */
const usual = { accept: '*/*', 'accept-encoding': 'identity', 'user-agent': 'node' };

function toResponse(answer: IncomingMessage): Response {
  const headers = new Headers();
  for (const [name, values] of Object.entries(answer.headersDistinct)) {
    for (const value of values ?? []) headers.append(name, value);
  }
  const { statusCode: status = 502, statusMessage: statusText } = answer;
  const isEmpty = WITHOUT_BODY.includes(status);
  if (isEmpty) answer.resume();
  const body = isEmpty ? null : (Readable.toWeb(answer) as ReadableStream<Uint8Array>);
  return new Response(body, { status, statusText, headers });
}

/** After so long without a word `fetch` gives up as well. */
const SILENT_AT_MOST = 5 * 60_000;

function endWith(signal: AbortSignal, stream: IncomingMessage | ClientRequest): void {
  const end = () => void stream.destroy(signal.reason);
  signal.addEventListener('abort', end);
  stream.once('close', () => signal.removeEventListener('abort', end));
}

/** `fetch` with a look at the very address that it connects to. It follows no redirects. */
export const fetchWith =
  (lookup: LookupFunction, silentAtMost = SILENT_AT_MOST): typeof fetch =>
  async (address, init) => {
    const request = new Request(address, init);
    const { method, redirect } = request;
    // The one of the request is let go with it, long before the answer has come.
    const signal = init?.signal ?? request.signal;
    const url = new URL(request.url);
    const host = url.hostname.replace(/^\[|\]$/g, '');
    if (isIP(host) !== 0 && isAround(host)) throw refusal();
    const body = request.body && Buffer.from(await request.arrayBuffer());
    signal.throwIfAborted();
    const headers = { ...usual, ...Object.fromEntries(request.headers) };
    const answer = await new Promise<IncomingMessage>((resolve, reject) => {
      const send = url.protocol === 'http:' ? requestPlain : requestSafely;
      const timeout = silentAtMost;
      const sending = send(url, { method, headers, lookup, timeout }, (begun) => {
        endWith(signal, begun);
        resolve(begun);
      });
      endWith(signal, sending);
      sending.on('timeout', () => sending.destroy(new Error('The server has fallen silent.')));
      sending.on('error', reject).end(body);
    });
    if (redirect === 'error' && REDIRECTS.includes(answer.statusCode ?? 0)) {
      answer.destroy();
      throw new TypeError('The server leads to another address.');
    }
    return toResponse(answer);
  };

export const lookupOutside = lookupUnless(isAround);

/** Connects only to what lies outside: a name can lead elsewhere a moment after it was checked. */
export const fetchOutside = fetchWith(lookupOutside);
