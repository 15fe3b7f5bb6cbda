import { translate } from '../i18n/translate';
import type { RequestCore } from './client/core';
import { EngineError } from './errors';
import { asRecord, collect, isNumber, nonEmptyText, type RawRecord } from './records/coerce';
import type { CloudAccountSession, Session, TenantStatus } from './records/types';

/** How often the account page looks again while the cloud workspace is being prepared. */
export const CLOUD_TENANT_POLL_MS = 3000;

export class SessionShapeError576 extends Error {
  override readonly name = 'SessionShapeError576';

  constructor() {
    super('Unknown session');
  }
}

/** The trimmed and cut text, or null when it is blank or no text. */
export function shortText(value: unknown, most: number): string | null {
  return typeof value === 'string' ? nonEmptyText(value.trim().slice(0, most)) : null;
}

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
  return Object.hasOwn(tenantStatuses, status) ? (tenantStatuses[status] ?? 'none') : 'none';
}

export function isTenantRevoked(body: RawRecord): boolean {
  return (
    body.inviteRevoked === true ||
    shortText(body.inviteStatus, 40)?.toLowerCase() === 'revoked' ||
    normalizeTenantStatus(body.tenantStatus) === 'revoked'
  );
}

/** Whether somebody may change what belongs to the account, and not only chat and approve. */
export const hasFullAccess = ({ session }: { session: Session | null }): boolean =>
  session !== null && 'scopes' in session && session.scopes.includes('admin');

/** What others call whoever is signed in; empty while they have given no name. */
export const givenName = (session: Session | null): string =>
  (session && 'name' in session && session.name) || '';

export function maskEmail(value: unknown): string | null {
  const address = shortText(value, 254);
  if (!address || address.includes('*')) return address;
  const at = address.indexOf('@');
  if (at <= 0) return null;
  return `${address.slice(0, Math.min(2, at))}***${address.slice(at)}`;
}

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

export function normalizeSession(answer: unknown, defaultLabel: string): Session {
  const body = asRecord(answer);
  const scopes = collect(body.scopes, (scope) => (typeof scope === 'string' ? scope : null));
  const name = shortText(body.name, 80);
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
  const isTenantReady =
    !isTenantRevoked(body) &&
    (body.tenantStatus === undefined || normalizeTenantStatus(body.tenantStatus) === 'ready');
  if (id && body.authenticated !== false && isTenantReady) {
    const label = shortText(body.label, 200) ?? defaultLabel;
    const expiresAt = isNumber(body.expiresAt) ? body.expiresAt : 0;
    const person = shortText(body.person, 80);
    return { kind: 'session', id, label, expiresAt, ...facts, ...(person && { person }) };
  }
  if (body.authenticated === true || body.kind === 'cloud_account' || (id && !isTenantReady)) {
    return normalizeCloudAccount(body);
  }
  if (body.authenticated === false) return { kind: 'anonymous' };
  throw new SessionShapeError576();
}

export function getSession(client: RequestCore): Promise<Session> {
  return client.request('/api/auth/session', {}, (answer) => {
    try {
      return normalizeSession(answer, translate('Это устройство'));
    } catch {
      throw new EngineError('Unknown session', 500, 'bad_session');
    }
  });
}

/** Reads the code of a pairing link and takes it out of the address and the history. */
export function takePairingCodeFromAddress(): string | null {
  const { pathname, search, hash } = window.location;
  const code = /[#&]code=([^&]+)/.exec(hash)?.[1];
  const isPairingPage = pathname === '/pair' || pathname.startsWith('/pair/');
  if (!code && !isPairingPage) return null;
  try {
    window.history.replaceState(null, '', isPairingPage ? '/' : pathname + search);
  } catch {
    // The page must start all the same.
  }
  try {
    return code ? decodeURIComponent(code) : null;
  } catch {
    return null;
  }
}
