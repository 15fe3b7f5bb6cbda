import { jsonInit } from '../callApi';
import { askByCode, codedError } from '../client/askByCode';
import { engineFetch } from '../client/engineFetch';
import { asRecord, isNumber, isRecord, type RawRecord } from '../records/coerce';
import type { LiveScreenLease } from './liveScreen';
import { normalizeScreenTicket, screenRequestHeaders } from './screenTicket';

export type { LiveScreenLease as ScreenLease };

export interface ScreenSession {
  sid: string;
  wsTicket: string | null;
}

const UNSTATED_LEASE = 30_000;

const unusable = () => codedError('invalid_response');

function segment(id: string): string {
  if (!/^[\w.:-]{1,128}$/.test(id)) throw codedError('invalid_id');
  return encodeURIComponent(id);
}

const screenPath = (computerId: string, ...parts: string[]) =>
  ['/api/computers', segment(computerId), 'screen', ...parts.map(segment)].join('/');

export const screenSocketPath = (computerId: string, { sid }: ScreenSession): string =>
  screenPath(computerId, 'ws', sid);

async function post(path: string, payload: object): Promise<RawRecord> {
  const init = { ...jsonInit('POST', payload), headers: screenRequestHeaders };
  return asRecord(await askByCode(path, init, { conflict: 'lease_held' }));
}

export async function openScreenSession(computerId: string): Promise<ScreenSession> {
  const answer = await post(screenPath(computerId, 'sessions'), {});
  const sid = typeof answer.sid === 'string' ? answer.sid : answer.sessionId;
  if (typeof sid !== 'string' || !/^[\w.:-]{1,128}$/.test(sid)) throw unusable();
  return { sid, wsTicket: normalizeScreenTicket(answer.wsTicket) };
}

export async function takeScreen(computerId: string, sid: string): Promise<LiveScreenLease> {
  const requestId = `t21_${Date.now().toString(36)}`;
  const answer = await post(screenPath(computerId, 'sessions', sid, 'lease'), { requestId });
  const { leaseId, fencingToken, expiresAt } = isRecord(answer.lease) ? answer.lease : answer;
  const isText = (value: unknown, most: number): value is string =>
    typeof value === 'string' && value !== '' && value.length <= most;
  if (!isText(leaseId, 160) || !isText(fencingToken, 256)) throw unusable();
  const until = isNumber(expiresAt) ? expiresAt : Date.now() + UNSTATED_LEASE;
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

/** The newest picture of the screen as an address that its reader revokes; null without one. */
export async function latestFrame(computerId: string): Promise<string | null> {
  try {
    const path = `/api/computers/${segment(computerId)}/latest-frame?t=${Date.now()}`;
    const answer = await engineFetch(path, { cache: 'no-store' });
    const isImage = answer.headers.get('content-type')?.startsWith('image/');
    return answer.ok && isImage ? URL.createObjectURL(await answer.blob()) : null;
  } catch {
    return null;
  }
}
