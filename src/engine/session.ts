/*
 * Turns the untyped session response into one of the session kinds, and takes the pairing code out
 * of the address. getSession passes the response to normalizeSession, which tries loopback, a
 * device session, a cloud account and anonymous in this order and throws if none fits. Fields of a
 * wrong type become null or a default, or are left out. A sign of revocation outweighs whatever
 * else the tenant status says.
 */
import { translate } from '../i18n/translate';
import type { RequestCore } from './client/requestCore';
import { EngineError } from './errors';
import { asRecord, collect, isNumber, nonEmptyText, type RawRecord } from './records/coerce';
import type { CloudAccountSession, Session, TenantStatus } from './records/types';

/** How often the account page checks whether the cloud workspace is ready. */
export const CLOUD_TENANT_POLL_MS = 3000;

/**
 * Thrown when a response fits no session kind; getSession replaces it with an EngineError.
 */
export class SessionShapeError576 extends Error {
  override readonly name = 'SessionShapeError576';

  constructor() {
    super('Unknown session');
  }
}

/** Returns the trimmed and cut text, or null if the value is blank or not a text. */
export function shortText(value: unknown, maxLength: number): string | null {
  // Trimming comes before cutting, so leading spaces do not use up the length, but the cut text
  // may end in a space.
  return typeof value === 'string' ? nonEmptyText(value.trim().slice(0, maxLength)) : null;
}

/**
 * Keys have to be lower case, because the lookup lowers the received word first.
 */
const tenantStatuses: Record<string, TenantStatus> = {
  ready: 'ready',
  provisioning: 'provisioning',
  starting: 'provisioning',
  creating: 'provisioning',
  pending: 'provisioning',
  pending_os3: 'pending_os3',
  error: 'error',
  failed: 'error',
  revoked: 'revoked',
  invite_revoked: 'revoked',
  disabled: 'revoked',
};

export function normalizeTenantStatus(value: unknown): TenantStatus {
  const status = shortText(value, 40)?.toLowerCase() ?? '';
  // The own-property check keeps a word such as 'constructor' from finding an inherited member.
  return Object.hasOwn(tenantStatuses, status) ? (tenantStatuses[status] ?? 'none') : 'none';
}

/**
 * One of the three signs is enough: `inviteRevoked: true` counts even while the tenant status is
 * 'ready'.
 */
export function isTenantRevoked(body: RawRecord): boolean {
  return (
    body.inviteRevoked === true ||
    shortText(body.inviteStatus, 40)?.toLowerCase() === 'revoked' ||
    normalizeTenantStatus(body.tenantStatus) === 'revoked'
  );
}

/** True if the session may change account data, and not only chat and approve. */
export const hasFullAccess = ({ session }: { session: Session | null }): boolean =>
  session !== null && 'scopes' in session && session.scopes.includes('admin');

/** Returns the name that other people see, or an empty text if the user has not set one. */
export const getUserName = (session: Session | null): string =>
  (session && 'name' in session && session.name) || '';

export function maskEmail(value: unknown): string | null {
  const address = shortText(value, 254);
  // An asterisk means that the address is masked already; null passes through here too.
  if (!address || address.includes('*')) return address;
  const at = address.indexOf('@');
  if (at <= 0) return null;
  return `${address.slice(0, Math.min(2, at))}***${address.slice(at)}`;
}

/**
 * A full address in `label` is masked as well, and a negative passkey count becomes 0.
 */
export function normalizeCloudAccount(body: RawRecord): CloudAccountSession {
  return {
    kind: 'cloud_account',
    id: shortText(body.id, 120),
    accountId: shortText(body.accountId, 120),
    emailMasked: maskEmail(body.emailMasked ?? body.label),
    tier: shortText(body.tier, 40),
    inviteEntitled: body.inviteEntitled === true,
    passkeyCount: isNumber(body.passkeyCount) ? Math.max(0, Math.floor(body.passkeyCount)) : 0,
    totpEnabled: body.totpEnabled === true,
    tenantStatus: isTenantRevoked(body) ? 'revoked' : normalizeTenantStatus(body.tenantStatus),
  };
}

export function normalizeSession(response: unknown, defaultLabel: string): Session {
  const body = asRecord(response);
  const scopes = collect(body.scopes, (scope) => (typeof scope === 'string' ? scope : null));
  const name = shortText(body.name, 80);
  // Optional facts are added only when set, so an unset name leaves no key behind.
  const facts = {
    scopes,
    ...(name && { name }),
    ...(body.codesInLog === true && ({ codesInLog: true } as const)),
  };
  if (body.kind === 'loopback') {
    const trust = shortText(body.trust, 200);
    return { kind: 'loopback', ...facts, ...(trust && { trust }) };
  }
  const id = body.kind === 'session' ? shortText(body.id, 200) : null;
  // A missing tenant status counts as ready, but null or an unknown word reads as 'none' and does
  // not.
  const isTenantReady =
    !isTenantRevoked(body) &&
    (body.tenantStatus === undefined || normalizeTenantStatus(body.tenantStatus) === 'ready');
  if (id && body.authenticated !== false && isTenantReady) {
    const label = shortText(body.label, 200) ?? defaultLabel;
    const expiresAt = isNumber(body.expiresAt) ? body.expiresAt : 0;
    const person = shortText(body.person, 80);
    return { kind: 'session', id, label, expiresAt, ...facts, ...(person && { person }) };
  }
  // An id whose tenant is not ready ends here even with `authenticated: false`; with a ready
  // tenant that flag leads on to anonymous.
  if (body.authenticated === true || body.kind === 'cloud_account' || (id && !isTenantReady)) {
    return normalizeCloudAccount(body);
  }
  if (body.authenticated === false) return { kind: 'anonymous' };
  throw new SessionShapeError576();
}

export function getSession(client: RequestCore): Promise<Session> {
  return client.request('/api/auth/session', {}, (response) => {
    try {
      return normalizeSession(response, translate('Это устройство'));
    } catch {
      throw new EngineError('Unknown session', 500, 'bad_session');
    }
  });
}

/** Reads the code of a pairing link and removes it from the address bar and the history. */
export function takePairingCodeFromAddress(): string | null {
  const { pathname, search, hash } = window.location;
  // Finds the code at any place in the hash: '#tab=a&code=Z9' gives 'Z9'. Escapes are still in it.
  const code = /[#&]code=([^&]+)/.exec(hash)?.[1];
  const isPairingPage = pathname === '/pair' || pathname.startsWith('/pair/');
  if (!code && !isPairingPage) return null;
  try {
    // Replacing the entry, not pushing one, keeps the code out of the history. Elsewhere than on
    // the pairing page, path and query stay, but the whole hash goes.
    window.history.replaceState(null, '', isPairingPage ? '/' : pathname + search);
  } catch {
    // The page has to start even if the address cannot be changed.
  }
  try {
    return code ? decodeURIComponent(code) : null;
  } catch {
    // A broken escape makes decodeURIComponent throw and counts as no code.
    return null;
  }
}
