import { EngineClient } from '../../engine/client/EngineClient';
import type { RawResponse } from '../../engine/client/requestCore';
import { collapseWhitespace } from '../../engine/collapseWhitespace';
import { isRecord } from '../../engine/records/coerce';
import { findReachableUrl } from '../../engine/sandbox/reachableUrl';
import { getTtlSeconds, type ShareOptions } from './shareRecords';

/** Replaces the origin of the links if this browser cannot open it. */
async function withReachableOrigin(response: RawResponse): Promise<RawResponse> {
  const { address } = response.body;
  if (!isRecord(address) || typeof address.origin !== 'string') return response;
  const origin = await findReachableUrl(address.origin);
  return { ...response, body: { ...response.body, address: { ...address, origin } } };
}

/** The page to publish. `stateKey` is the key under which this device stores its links. */
export interface SharedPage {
  artifactId: string;
  stateKey: string;
  title: string;
  version: number;
  html: string;
}

let client: EngineClient | undefined;

async function sendRequest(path: string, body?: object): Promise<RawResponse> {
  // This client is separate from that of the page, so that a request with an expired session only
  // shows an error in the dialog and does not sign the user out.
  client ??= new EngineClient();
  const init = body && { method: 'POST', body: JSON.stringify(body) };
  try {
    return await withReachableOrigin(await client.send590(`/api/canvas/${path}`, init));
  } catch {
    return { ok: false, status: 0, body: {} };
  }
}

export const createShare = (
  page: SharedPage,
  { ttl, brandMode, pin }: ShareOptions,
): Promise<RawResponse> =>
  sendRequest('share', {
    ...page,
    title: collapseWhitespace(page.title).slice(0, 120),
    ttl,
    ttlSeconds: getTtlSeconds(ttl),
    brandMode,
    ...(pin && { pin }),
  });

export const listShares = (): Promise<RawResponse> => sendRequest('shares');

export const revokeShare = (id: string): Promise<RawResponse> =>
  sendRequest(`share/${encodeURIComponent(id)}/revoke`, {});
