import { lookup } from 'node:dns';
import { type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSafely } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import { isPrivateAddress } from './localAddresses';

export const privateNetworkError = () => new Error('The address leads into a private network.');

/**
 * Creates a DNS lookup that fails for blocked addresses. The check happens while connecting, so
 * the DNS record cannot change in between.
 */
export const createFilteredLookup =
  (isBlocked: (address: string) => boolean): LookupFunction =>
  (host, options, callback) =>
    lookup(host, options, (error, address, family) => {
      const addresses = Array.isArray(address) ? address.map((one) => one.address) : [address];
      const isRefused = !error && addresses.some(isBlocked);
      callback(isRefused ? privateNetworkError() : error, address as string, family);
    });

export interface OutgoingRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
  signal: AbortSignal;
  /** Needed in tests, where services run on this computer. */
  allowsPrivateNetwork: boolean;
}

export type OutgoingResult =
  | { got: 'answer'; status: number; text: string }
  /** The request was not sent. */
  | { got: 'no connection'; reason: string }
  /** The request may have reached the service. */
  | { got: 'silence'; reason: string };

const MAX_RESPONSE_BYTES = 256 * 1024;

async function readText(message: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of message) {
    chunks.push(chunk);
    size += chunk.length;
    if (size > MAX_RESPONSE_BYTES) break;
  }
  return Buffer.concat(chunks).subarray(0, MAX_RESPONSE_BYTES).toString('utf8');
}

/** Sends a request exactly once: no retries and no redirects. */
export function sendOnce(request: OutgoingRequest): Promise<OutgoingResult> {
  const { method, headers, body, signal, allowsPrivateNetwork } = request;
  const url = new URL(request.url);
  const host = url.hostname.replace(/^\[|\]$/g, '');
  if (!allowsPrivateNetwork && isIP(host) !== 0 && isPrivateAddress(host)) {
    return Promise.resolve({ got: 'no connection', reason: privateNetworkError().message });
  }
  const isHttp = url.protocol === 'http:';
  return new Promise((resolve) => {
    let isConnected = false;
    const fail = ({ message: reason }: Error) =>
      resolve({ got: isConnected ? 'silence' : 'no connection', reason });
    const outgoing = (isHttp ? requestPlain : requestSafely)(
      url,
      {
        method,
        headers,
        signal,
        // On a reused connection, `isConnected` would not show whether the request was sent.
        agent: false,
        ...(!allowsPrivateNetwork && { lookup: createFilteredLookup(isPrivateAddress) }),
      },
      (message) => {
        const status = message.statusCode ?? 0;
        // The status already shows the result, even if the body does not arrive.
        readText(message).then(
          (text) => resolve({ got: 'answer', status, text }),
          () => resolve({ got: 'answer', status, text: '' }),
        );
      },
    );
    outgoing.on('error', fail);
    outgoing.on('socket', (socket) =>
      socket.once(isHttp ? 'connect' : 'secureConnect', () => {
        isConnected = true;
      }),
    );
    outgoing.end(body);
  });
}
