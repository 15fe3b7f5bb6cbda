import { deviceStorage, readJson, tabStorage } from '../../engine/deviceStorage';
import { isNumber, isRecord } from '../../engine/records/coerce';

/** Start times of the pending sign-ins, by server id. */
export type PendingOAuth = ReadonlyMap<string, number>;

export const OAUTH_PENDING_KEY = 'tolva.oauth.pending.seq64';
export const OAUTH_PENDING_TTL_MS = 30 * 60_000;
export const PENDING_OAUTH_ID_RE = /^[a-z][a-z0-9_-]{0,63}$/;

/**
 * Accepts start times that are up to a minute in the future, because the clock may have been set
 * back.
 */
const maxClockSkewMs = 60_000;

// The device storage shares pending sign-ins with other tabs. The tab storage is the fallback if
// the device storage is unavailable.
const storages = [deviceStorage, tabStorage];

export function readPendingOAuth(now = Date.now()): PendingOAuth {
  const pending = new Map<string, number>();
  for (const storage of storages) {
    const stored = readJson(storage, OAUTH_PENDING_KEY);
    for (const [id, startedAt] of isRecord(stored) ? Object.entries(stored) : []) {
      if (!PENDING_OAUTH_ID_RE.test(id) || !isNumber(startedAt)) continue;
      if (startedAt > now + maxClockSkewMs || now - startedAt > OAUTH_PENDING_TTL_MS) continue;
      pending.set(id, Math.max(startedAt, pending.get(id) ?? startedAt));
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
  /** Null if the sign-in failed or the address contains no valid server id. */
  serverId: string | null;
  /** The query string without the sign-in parameters. */
  cleanedSearch: string;
  matched: boolean;
}

/** Parses the address to which the provider redirects after a sign-in. */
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

/** Returns the server id from the address if its sign-in was started in this browser. */
export function pendingOAuthReturnServer(search: string): string | null {
  const { serverId } = parseOAuthReturn(search);
  return serverId !== null && isPendingOAuth(serverId) ? serverId : null;
}
