import { deviceStorage, readJson, tabStorage } from '../../engine/deviceStorage';
import { isNumber, isRecord } from '../../engine/records/coerce';

/** The ids of servers whose sign-in has begun, with the moments when it did. */
export type PendingOAuth = ReadonlyMap<string, number>;

export const OAUTH_PENDING_KEY = 'tolva.oauth.pending.seq64';
export const OAUTH_PENDING_TTL_MS = 30 * 60_000;
export const PENDING_OAUTH_ID_RE = /^[a-z][a-z0-9_-]{0,63}$/;

/** How far another tab's clock may be ahead. */
const mostAheadMs = 60_000;

// The tab's own copy holds where the device stores nothing; the other one tells further tabs.
const storages = [deviceStorage, tabStorage];

export function readPendingOAuth(now = Date.now()): PendingOAuth {
  const pending = new Map<string, number>();
  for (const storage of storages) {
    const stored = readJson(storage, OAUTH_PENDING_KEY);
    for (const [id, begunAt] of isRecord(stored) ? Object.entries(stored) : []) {
      if (!PENDING_OAUTH_ID_RE.test(id) || !isNumber(begunAt)) continue;
      if (begunAt > now + mostAheadMs || now - begunAt > OAUTH_PENDING_TTL_MS) continue;
      pending.set(id, Math.max(begunAt, pending.get(id) ?? begunAt));
    }
  }
  return pending;
}

export function writePendingOAuth(pending: PendingOAuth): void {
  const text = JSON.stringify(Object.fromEntries(pending));
  for (const storage of storages) {
    if (pending.size > 0) storage.write(OAUTH_PENDING_KEY, text);
    else storage.remove(OAUTH_PENDING_KEY);
  }
}

export function markPendingOAuth(serverId: string, now = Date.now()): void {
  if (!PENDING_OAUTH_ID_RE.test(serverId)) return;
  writePendingOAuth(new Map(readPendingOAuth(now)).set(serverId, now));
}

export function clearPendingOAuth(serverId: string): void {
  const pending = new Map(readPendingOAuth());
  pending.delete(serverId);
  writePendingOAuth(pending);
}

export const isPendingOAuth = (serverId: string): boolean => readPendingOAuth().has(serverId);

interface OAuthReturn {
  /** Null when the sign-in did not end well, or names no server. */
  serverId: string | null;
  /** The query without what the engine has put into it. */
  cleanedSearch: string;
  matched: boolean;
}

/** Reads the address with which a provider's page sends the browser back. */
export function parseOAuthReturn(search: string): OAuthReturn {
  const query = new URLSearchParams(search);
  const outcome = query.get('oauth_done');
  if (outcome === null) return { serverId: null, cleanedSearch: search, matched: false };
  const serverId = (query.get('server') ?? '').trim().toLowerCase();
  query.delete('oauth_done');
  query.delete('server');
  const isDone = outcome === '1' && PENDING_OAUTH_ID_RE.test(serverId);
  return {
    serverId: isDone ? serverId : null,
    cleanedSearch: query.size > 0 ? `?${query}` : '',
    matched: true,
  };
}

/** The server of a sign-in that was begun here and from which the browser returns now. */
export function pendingOAuthReturnServer(search: string): string | null {
  const { serverId } = parseOAuthReturn(search);
  return serverId !== null && isPendingOAuth(serverId) ? serverId : null;
}
