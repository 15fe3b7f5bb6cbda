/*
 * Turns an endpoint of a manifest and its inputs into one HTTP request and returns the body as
 * text. The URL and the headers are built first; then a response outside the 2xx range becomes an
 * error with an explanation, and any other is read up to the size limit. A single timeout covers
 * both the wait for the response and the reading of its body. The key is masked in the text that
 * is returned.
 */
import type { ConnectorMintManifest, MintEndpoint } from '../../../src/engine/connectors/types';
import { anySignal } from '../../base/anySignal';

export type Inputs = Record<string, string | number | boolean>;

export interface EndpointCall {
  manifest: ConnectorMintManifest;
  endpoint: MintEndpoint;
  /** Already validated against the endpoint's schema. */
  input: Inputs;
  credential?: string;
  signal?: AbortSignal;
  /**
   * Replaces the global `fetch`. It has to respect `redirect` and `signal`, because the handling
   * of redirects and the time limit depend on them.
   */
  send?: typeof fetch;
}

function buildUrl({ manifest, endpoint, input }: EndpointCall): URL {
  const { properties } = endpoint.inputSchema;
  // Encoding keeps a value within its path segment: `a/b` becomes `a%2Fb`. `parseManifest` makes
  // sure that each placeholder is a required input, so validated inputs have a value for it.
  const path = endpoint.pathTemplate.replace(/\{(\w+)\}/g, (_, name: string) =>
    encodeURIComponent(String(input[name])),
  );
  // Parsing resolves dot segments, which encoding leaves as they are. With `/items/{id}` and the
  // value `..`, the address ends in `/` instead of `/items/..`, and the comparison below notices
  // it.
  const url = new URL(manifest.baseUrl + path);
  // A value such as ".." would lead to another endpoint.
  if (url.href !== manifest.baseUrl + path) throw new Error('An input cannot stand in the path.');
  for (const [name, value] of Object.entries(input)) {
    // Inputs for the path are already in the URL, and names that the schema does not know are left
    // out.
    if (properties[name]?.location === 'query') url.searchParams.set(name, String(value));
  }
  return url;
}

function buildHeaders({
  manifest: { auth },
  credential = '',
}: EndpointCall): Record<string, string> {
  const accept = { accept: 'application/json' };
  if (auth.type === 'bearer') return { ...accept, authorization: `Bearer ${credential}` };
  // `parseManifest` allows a header name only for `apiKeyHeader`, so a service without a key gets
  // just the `accept` header.
  if (auth.headerName) return { ...accept, [auth.headerName]: credential };
  return accept;
}

async function readBody(response: Response, maxBytes: number): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    // The size is checked before a chunk is kept, and the error also ends the download. With a
    // limit of 2048, exactly 2048 bytes pass and 2049 fail with “2 KB”.
    if (size > maxBytes) {
      const limit = Math.round(maxBytes / 1024);
      throw new Error(`The answer is larger than ${limit} KB. Ask for fewer entries at once.`);
    }
    chunks.push(chunk);
  }
  // Decoding waits for all chunks, because a character of several bytes can be split between two
  // of them.
  return Buffer.concat(chunks).toString('utf8');
}

/**
 * `isKeyRefusal` recognizes the error by this ending alone, so nothing may be added after it in
 * `explainStatus`.
 */
const KEY_REFUSED = ' did not accept the key.';

/** Whether this error text says that a service has refused the key. */
export const isKeyRefusal = (text: string): boolean => text.endsWith(KEY_REFUSED);

function explainStatus(response: Response, host: string): string {
  const { status } = response;
  // Successful responses never get here, and redirects are not followed, so a status below 400 is
  // one from the 3xx range.
  if (status < 400) return `${host} redirects to another address. The runner does not follow it.`;
  if (status === 401) return host + KEY_REFUSED;
  if (status === 403) return `The key has no right to read this at ${host}.`;
  if (status === 404) return `${host} has nothing for these values.`;
  if (status === 429) {
    // The header can be missing or hold a date. These give 0 and NaN, and neither is above 0, so
    // the text then names no waiting time.
    const seconds = Number(response.headers.get('retry-after'));
    const wait = seconds > 0 ? ` Try again in ${Math.ceil(seconds)} seconds.` : '';
    return `${host} got too many requests.${wait}`;
  }
  return `${host} answered with the error ${status}.`;
}

/** Calls an endpoint once and returns the response body. Throws errors with a text for the user. */
export async function callEndpoint(call: EndpointCall): Promise<string> {
  const { manifest, endpoint, credential, send = fetch } = call;
  const [host = ''] = manifest.allowedHosts;
  const { timeoutMs, maxBytes } = endpoint.responseLimits;
  const url = buildUrl(call);
  const timeout = AbortSignal.timeout(timeoutMs);
  const signal = call.signal ? anySignal(timeout, call.signal) : timeout;
  // The timeout is checked first, because an aborted request can fail with various errors. `fetch`
  // reports network failures as a `TypeError`. Anything else passes unchanged, such as the size
  // error of `readBody` or a cancellation by the caller.
  const explainErrors = async <Value>(work: Promise<Value>): Promise<Value> => {
    try {
      return await work;
    } catch (error) {
      if (timeout.aborted)
        throw new Error(`${host} did not answer within ${timeoutMs / 1000} seconds.`);
      if (error instanceof TypeError) throw new Error(`${host} cannot be reached.`);
      throw error;
    }
  };
  const response = await explainErrors(
    send(url, { headers: buildHeaders(call), redirect: 'manual', signal }),
  );
  if (!response.ok) {
    // The unread body would otherwise keep the connection occupied.
    await response.body?.cancel();
    throw new Error(explainStatus(response, host));
  }
  const text = await explainErrors(readBody(response, maxBytes));
  // Some services repeat the key in their response.
  return credential ? text.replaceAll(credential, '•••') : text;
}
