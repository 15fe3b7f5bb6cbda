import { jsonInit } from '../callApi';
import { engineFetch } from '../client/engineFetch';
import { codedError, fetchEngineJsonOrThrow } from '../client/fetchEngineJsonOrThrow';
import { asRecord, isNumber, isRecord, type RawRecord } from '../records/coerce';
import type { LiveScreenLease } from './liveScreen';
import { normalizeScreenTicket, screenRequestHeaders } from './screenTicket';

export type { LiveScreenLease as ScreenLease };

export interface ScreenSession {
  sid: string;
  wsTicket: string | null;
}

const DEFAULT_LEASE_MS = 30_000;

const invalidResponse = () => codedError('invalid_response');

function encodeId(id: string): string {
  if (!/^[\w.:-]{1,128}$/.test(id)) throw codedError('invalid_id');
  return encodeURIComponent(id);
}

const screenPath = (computerId: string, ...parts: string[]) =>
  ['/api/computers', encodeId(computerId), 'screen', ...parts.map(encodeId)].join('/');

export const screenSocketPath = (computerId: string, { sid }: ScreenSession): string =>
  screenPath(computerId, 'ws', sid);

async function post(path: string, payload: object): Promise<RawRecord> {
  const init = { ...jsonInit('POST', payload), headers: screenRequestHeaders };
  return asRecord(await fetchEngineJsonOrThrow(path, init, { conflict: 'lease_held' }));
}

export async function openScreenSession(computerId: string): Promise<ScreenSession> {
  const response = await post(screenPath(computerId, 'sessions'), {});
  const sid = typeof response.sid === 'string' ? response.sid : response.sessionId;
  if (typeof sid !== 'string' || !/^[\w.:-]{1,128}$/.test(sid)) throw invalidResponse();
  return { sid, wsTicket: normalizeScreenTicket(response.wsTicket) };
}

export async function takeScreen(computerId: string, sid: string): Promise<LiveScreenLease> {
  const requestId = `t21_${Date.now().toString(36)}`;
  const response = await post(screenPath(computerId, 'sessions', sid, 'lease'), { requestId });
  const { leaseId, fencingToken, expiresAt } = isRecord(response.lease) ? response.lease : response;
  const isText = (value: unknown, maxLength: number): value is string =>
    typeof value === 'string' && value !== '' && value.length <= maxLength;
  if (!isText(leaseId, 160) || !isText(fencingToken, 256)) throw invalidResponse();
  const until = isNumber(expiresAt) ? expiresAt : Date.now() + DEFAULT_LEASE_MS;
  return { leaseId, fencingToken, expiresAt: until };
}

export async function giveScreenBack(
  computerId: string,
  sid: string,
  lease: LiveScreenLease | null,
): Promise<void> {
  const claim = lease && { leaseId: lease.leaseId, fencingToken: lease.fencingToken };
  await post(screenPath(computerId, 'sessions', sid, 'release'), claim ?? {});
}

/**
 * Returns the latest screenshot as an object URL, or null if there is none. The caller has to
 * revoke the URL.
 */
export async function latestFrame(computerId: string): Promise<string | null> {
  try {
    const path = `/api/computers/${encodeId(computerId)}/latest-frame?t=${Date.now()}`;
    const response = await engineFetch(path, { cache: 'no-store' });
    const isImage = response.headers.get('content-type')?.startsWith('image/');
    return response.ok && isImage ? URL.createObjectURL(await response.blob()) : null;
  } catch {
    return null;
  }
}
