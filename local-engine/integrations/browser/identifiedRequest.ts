import type { Frame, Page, Request } from 'playwright-core';
import { hashOf } from '../../base/ids';
import { readCallNames, type SentRequest } from './requestEffect';

export interface IdentifiedRequest extends SentRequest {
  /**
   * Hash of method, address and body. An approval applies to this key, also when the page sends
   * the request again.
   */
  key: string;
}

export function findFrame(request: Request): Frame | null {
  try {
    return request.frame();
  } catch {
    // Requests of workers and of pages that are just being opened have no frame.
    return null;
  }
}

export const findPage = (request: Request): Page | null => findFrame(request)?.page() ?? null;

export function readRequest(request: Request): IdentifiedRequest {
  const [method, url, body] = [request.method(), request.url(), request.postData() ?? ''];
  const isPing = request.resourceType() === 'ping';
  const from = findPage(request)?.url() ?? request.serviceWorker()?.url() ?? '';
  return { method, url, body, isPing, from, key: hashOf(`${method} ${url} ${body}`) };
}

const replaceIds = (text: string, replacement = '0'): string =>
  text.replace(/[\w-]+/g, (word) => (/\d/.test(word) ? replacement : word));

/**
 * Returns what stays the same when a page repeats a request: method, address and the names of the
 * calls. Ids and times differ, wherever they stand.
 */
export function getAddressPattern({ method, url, body }: SentRequest): string {
  const { origin, pathname, search } = new URL(url);
  const names = [search.slice(1), body].flatMap(readCallNames);
  return `${method} ${origin}${replaceIds([pathname, ...names].join(' '))}`;
}

/** Returns the whole content of a request without ids and times. */
export const getContentPattern = ({ method, url, body }: SentRequest): string =>
  replaceIds(`${method} ${url} ${body}`);

/** Returns the address with `*` in place of its ids and its query. */
export function getAddressFilter(url: string): string {
  const { origin, pathname } = new URL(url);
  return `${origin}${replaceIds(pathname, '*')}*`;
}
