import { lookup } from 'node:dns';
import { type IncomingMessage, request as requestPlain } from 'node:http';
import { request as requestSafely } from 'node:https';
import { isIP, type LookupFunction } from 'node:net';
import { isInside } from './nextDoor';

export const refusal = () => new Error('The address leads into a private network.');

/** Looks at the very address that is connected to, so that a name cannot change in between. */
export const lookupUnless =
  (isBarred: (address: string) => boolean): LookupFunction =>
  (host, options, found) =>
    lookup(host, options, (error, address, family) => {
      const addresses = Array.isArray(address) ? address.map((one) => one.address) : [address];
      const isRefused = !error && addresses.some(isBarred);
      found(isRefused ? refusal() : error, address as string, family);
    });

export interface OutsideRequest {
  method: string;
  url: string;
  headers: Record<string, string>;
  body?: string;
  signal: AbortSignal;
  /** Tests play services on this computer. */
  mayStayInside: boolean;
}

export type OutsideAnswer =
  | { got: 'answer'; status: number; text: string }
  /** Nothing has left this computer. */
  | { got: 'no connection'; reason: string }
  /** The request may have arrived. */
  | { got: 'silence'; reason: string };

const MAX_ANSWER = 256 * 1024;

async function readText(answer: IncomingMessage): Promise<string> {
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of answer) {
    pieces.push(piece);
    size += piece.length;
    if (size > MAX_ANSWER) break;
  }
  return Buffer.concat(pieces).subarray(0, MAX_ANSWER).toString('utf8');
}

/** Sends one request, once: no repetition, and no other address than the one that was confirmed. */
export function askOutside(request: OutsideRequest): Promise<OutsideAnswer> {
  const { method, headers, body, signal, mayStayInside } = request;
  const url = new URL(request.url);
  const host = url.hostname.replace(/^\[|\]$/g, '');
  if (!mayStayInside && isIP(host) !== 0 && isInside(host)) {
    return Promise.resolve({ got: 'no connection', reason: refusal().message });
  }
  const isPlain = url.protocol === 'http:';
  return new Promise((resolve) => {
    let isConnected = false;
    const fail = ({ message: reason }: Error) =>
      resolve({ got: isConnected ? 'silence' : 'no connection', reason });
    const sending = (isPlain ? requestPlain : requestSafely)(
      url,
      {
        method,
        headers,
        signal,
        // A connection that is used again tells nothing about whether the request went out.
        agent: false,
        ...(!mayStayInside && { lookup: lookupUnless(isInside) }),
      },
      (answer) => {
        const status = answer.statusCode ?? 0;
        // What the service did is known by now, whether or not its words arrive.
        readText(answer).then(
          (text) => resolve({ got: 'answer', status, text }),
          () => resolve({ got: 'answer', status, text: '' }),
        );
      },
    );
    sending.on('error', fail);
    sending.on('socket', (socket) =>
      socket.once(isPlain ? 'connect' : 'secureConnect', () => {
        isConnected = true;
      }),
    );
    sending.end(body);
  });
}
