import {
  isFingerprint,
  type ServerForm,
  type SignInMethod,
  signInMethods,
  validateServerForm,
} from '../../engine/computers/validateServerForm';
import { EngineError } from '../../engine/errors';
import {
  asNumber,
  asRecord,
  collect,
  isNonBlankText,
  isRecord,
  numberOrNull,
  oneOf,
} from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';
import { cloudComputerFetch, failureOf } from '../provisioning/cloudFetch';

const statuses = ['untested', 'reachable', 'auth_failed', 'unreachable'] as const;

export interface VpsServer {
  id: string;
  alias: string | null;
  label: string;
  host: string;
  port: number;
  username: string;
  authType: SignInMethod;
  keyPath: string | null;
  sshAlias: string | null;
  status: (typeof statuses)[number];
  /** Why it cannot be used, in the engine's words. */
  problem: string | null;
  lastCheckedAt: number | null;
  /** The host key that the user has trusted. */
  hostKeyFingerprint: string | null;
  archivedAt: number | null;
}

const textOf = (value: unknown): string | null => (isNonBlankText(value) ? value.trim() : null);

export function parseVpsServer(value: unknown): VpsServer | null {
  const raw = asRecord(value);
  const id = textOf(raw.id) ?? textOf(raw.alias);
  if (!id) return null;
  const port = asNumber(raw.port);
  return {
    id,
    alias: textOf(raw.alias),
    label: textOf(raw.label) ?? id,
    host: textOf(raw.host) ?? '',
    port: Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : 22,
    username: textOf(raw.username) ?? '',
    authType: oneOf(raw.authType, signInMethods) ?? 'ssh_agent',
    keyPath: textOf(raw.keyPath),
    sshAlias: textOf(raw.sshAlias),
    status: oneOf(raw.status, statuses) ?? 'untested',
    problem: textOf(raw.problem),
    lastCheckedAt: numberOrNull(raw.lastCheckedAt),
    hostKeyFingerprint: textOf(raw.hostKeyFingerprint),
    archivedAt: numberOrNull(raw.archivedAt),
  };
}

const PATH = '/api/tolva-vps/servers';
const pathOf = (id: string, action: string) => `${PATH}/${encodeURIComponent(id)}/${action}`;

/** All of them, the archived ones too. */
export async function listVpsServers(): Promise<VpsServer[]> {
  const answer = await cloudComputerFetch(PATH, 'GET');
  if (!answer.ok) throw failureOf(answer, 'vps_list_failed');
  const { servers, items } = answer.body;
  return collect(Array.isArray(servers) ? servers : items, parseVpsServer);
}

async function sendServer(path: string, body: object, usualCode: string): Promise<VpsServer> {
  const answer = await cloudComputerFetch(path, 'POST', { body: { ...body } });
  const { server = answer.body } = answer.body;
  const sent = answer.ok ? parseVpsServer(server) : null;
  if (!sent) throw failureOf(answer, usualCode);
  return sent;
}

/** Adds a server, or corrects the one with this id. */
export async function saveVpsServer(form: ServerForm, id?: string): Promise<VpsServer> {
  const { payload } = validateServerForm(form);
  if (!payload) throw new EngineError(translate('Неверный сервер'), 0, 'invalid_server');
  if (id === undefined) return sendServer(PATH, payload, 'vps_add_failed');
  return sendServer(`${PATH}/${encodeURIComponent(id)}`, payload, 'vps_change_failed');
}

/** A host key that somebody has to compare before anything else happens. */
export interface UntrustedKey {
  kind: 'host_key_confirmation';
  fingerprint: string;
  keyType: string | null;
  server: VpsServer | null;
}

/** Without a fingerprint the server may only show its key; with one, that key is trusted. */
export async function testVpsServer(
  id: string,
  fingerprint?: string,
): Promise<{ kind: 'result'; server: VpsServer } | UntrustedKey> {
  if (fingerprint !== undefined && !isFingerprint(fingerprint)) {
    throw new EngineError(translate('Неверный отпечаток'), 0, 'invalid_fingerprint');
  }
  const body = fingerprint ? { trustHostKey: true, hostKeyFingerprint: fingerprint } : {};
  const answer = await cloudComputerFetch(pathOf(id, 'test'), 'POST', { body });
  const { hostKey, requiresHostKeyConfirmation, code } = answer.body;
  const shown = answer.body.hostKeyFingerprint ?? asRecord(hostKey).fingerprint;
  const server = isRecord(answer.body.server) ? parseVpsServer(answer.body.server) : null;
  const needsLook =
    answer.status === 409 || requiresHostKeyConfirmation === true || code === 'host_key_unknown';
  if (needsLook && isFingerprint(shown)) {
    const keyType = textOf(answer.body.keyType) ?? textOf(asRecord(hostKey).type);
    return { kind: 'host_key_confirmation', fingerprint: shown, keyType, server };
  }
  if (!answer.ok || !server) throw failureOf(answer, 'vps_test_failed');
  return { kind: 'result', server };
}

export async function archiveVpsServer(id: string): Promise<void> {
  const answer = await cloudComputerFetch(pathOf(id, 'archive'), 'POST', { body: {} });
  if (!answer.ok) throw failureOf(answer, 'vps_archive_failed');
}

export const restoreVpsServer = (id: string): Promise<VpsServer> =>
  sendServer(pathOf(id, 'restore'), {}, 'vps_restore_failed');
