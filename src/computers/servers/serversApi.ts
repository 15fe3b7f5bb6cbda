/*
 * Talks to the VPS endpoints of the engine and turns their loosely typed answers into `VpsServer`
 * records. Requests go through `cloudComputerFetch`, and failed answers become errors with a code
 * specific to the action. Forms and fingerprints are validated before anything is sent. A check
 * has two possible outcomes, a tested server or a host key to confirm, and the caller repeats it
 * with the fingerprint to accept the key.
 */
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
import { cloudComputerFetch, toEngineError } from '../provisioning/cloudFetch';

/**
 * The source of both the `status` type and the run-time check in `parseVpsServer`, so the two
 * cannot drift apart.
 */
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
  /** The engine's explanation why the server cannot be used. */
  problem: string | null;
  lastCheckedAt: number | null;
  /** The host key that the user has trusted. */
  hostKeyFingerprint: string | null;
  archivedAt: number | null;
}

/**
 * Trims, and treats blank text like a missing value: " a " gives "a", and "  " gives null.
 */
const toText = (value: unknown): string | null => (isNonBlankText(value) ? value.trim() : null);

/**
 * Reads a server from untyped data. Only a missing id makes it return null; other missing or
 * unsuitable values get a fallback, so one odd field does not hide the server.
 */
export function parseVpsServer(value: unknown): VpsServer | null {
  const raw = asRecord(value);
  // The alias stands in for a missing id, and the later requests then use it in their path.
  const id = toText(raw.id) ?? toText(raw.alias);
  if (!id) return null;
  // Only whole numbers from 1 to 65535 are kept. A port of 70000, for instance, is replaced by 22,
  // the standard SSH port.
  const port = asNumber(raw.port);
  return {
    id,
    alias: toText(raw.alias),
    label: toText(raw.label) ?? id,
    host: toText(raw.host) ?? '',
    port: Number.isInteger(port) && port >= 1 && port <= 65_535 ? port : 22,
    username: toText(raw.username) ?? '',
    authType: oneOf(raw.authType, signInMethods) ?? 'ssh_agent',
    keyPath: toText(raw.keyPath),
    sshAlias: toText(raw.sshAlias),
    status: oneOf(raw.status, statuses) ?? 'untested',
    problem: toText(raw.problem),
    lastCheckedAt: numberOrNull(raw.lastCheckedAt),
    hostKeyFingerprint: toText(raw.hostKeyFingerprint),
    archivedAt: numberOrNull(raw.archivedAt),
  };
}

const API_PATH = '/api/tolva-vps/servers';
/**
 * Encoding keeps the id within one path segment: "a/b" becomes "a%2Fb" and cannot address another
 * endpoint.
 */
const serverPath = (id: string, action: string) =>
  `${API_PATH}/${encodeURIComponent(id)}/${action}`;

/** Loads the user's servers, including archived ones. */
export async function listVpsServers(): Promise<VpsServer[]> {
  const response = await cloudComputerFetch(API_PATH, 'GET');
  if (!response.ok) throw toEngineError(response, 'vps_list_failed');
  // The list may arrive under either name; `items` is used when `servers` is not an array.
  const { servers, items } = response.body;
  return collect(Array.isArray(servers) ? servers : items, parseVpsServer);
}

/**
 * Shared by adding, changing and restoring, which all answer with the resulting server.
 */
async function sendServer(path: string, body: object, fallbackCode: string): Promise<VpsServer> {
  const response = await cloudComputerFetch(path, 'POST', { body: { ...body } });
  // If the answer has no `server` property, the body itself is read as the server.
  const { server = response.body } = response.body;
  // A successful answer without a usable server also ends in the error below, so callers get a
  // complete record or an exception.
  const sent = response.ok ? parseVpsServer(server) : null;
  if (!sent) throw toEngineError(response, fallbackCode);
  return sent;
}

/** Adds a server, or updates the one with this id. */
export async function saveVpsServer(form: ServerForm, id?: string): Promise<VpsServer> {
  // Validates again although the form did so, because the form sent here is the result of a merge
  // and not just what the user typed.
  const { payload } = validateServerForm(form);
  if (!payload) throw new EngineError(translate('Неверный сервер'), 0, 'invalid_server');
  if (id === undefined) return sendServer(API_PATH, payload, 'vps_add_failed');
  return sendServer(`${API_PATH}/${encodeURIComponent(id)}`, payload, 'vps_change_failed');
}

/** A host key that the user has to verify before Tolva connects. */
export interface UntrustedHostKey {
  kind: 'host_key_confirmation';
  fingerprint: string;
  keyType: string | null;
  /**
   * Null if the answer did not include a readable server.
   */
  server: VpsServer | null;
}

/**
 * Without a fingerprint the test only reads the host key. With one it trusts that key and signs
 * in.
 */
export async function testVpsServer(
  id: string,
  fingerprint?: string,
): Promise<{ kind: 'result'; server: VpsServer } | UntrustedHostKey> {
  // An unsuitable fingerprint is refused before any request. Leaving it out is allowed and starts
  // an ordinary check.
  if (fingerprint !== undefined && !isFingerprint(fingerprint)) {
    throw new EngineError(translate('Неверный отпечаток'), 0, 'invalid_fingerprint');
  }
  // Trust is tied to one specific key: the flag is sent only together with the fingerprint that
  // the user saw.
  const body = fingerprint ? { trustHostKey: true, hostKeyFingerprint: fingerprint } : {};
  const response = await cloudComputerFetch(serverPath(id, 'test'), 'POST', { body });
  const { hostKey, requiresHostKeyConfirmation, code } = response.body;
  // The fingerprint can be at the top level or inside `hostKey`; the type of the key below is
  // looked up likewise.
  const sentFingerprint = response.body.hostKeyFingerprint ?? asRecord(hostKey).fingerprint;
  const server = isRecord(response.body.server) ? parseVpsServer(response.body.server) : null;
  // Any one of these signs is enough, so a successful HTTP status can still ask for confirmation.
  const needsConfirmation =
    response.status === 409 || requiresHostKeyConfirmation === true || code === 'host_key_unknown';
  // This has to come before the check of `response.ok`, since a 409 is not an ok answer but an
  // expected outcome here. Without a valid fingerprint there is nothing to show the user, and a
  // 409 then continues to the error below.
  if (needsConfirmation && isFingerprint(sentFingerprint)) {
    const keyType = toText(response.body.keyType) ?? toText(asRecord(hostKey).type);
    return { kind: 'host_key_confirmation', fingerprint: sentFingerprint, keyType, server };
  }
  if (!response.ok || !server) throw toEngineError(response, 'vps_test_failed');
  return { kind: 'result', server };
}

/**
 * Returns nothing, as the answer is only checked for success.
 */
export async function archiveVpsServer(id: string): Promise<void> {
  const response = await cloudComputerFetch(serverPath(id, 'archive'), 'POST', { body: {} });
  if (!response.ok) throw toEngineError(response, 'vps_archive_failed');
}

/**
 * Resolves to the restored server as the engine now describes it.
 */
export const restoreVpsServer = (id: string): Promise<VpsServer> =>
  sendServer(serverPath(id, 'restore'), {}, 'vps_restore_failed');
