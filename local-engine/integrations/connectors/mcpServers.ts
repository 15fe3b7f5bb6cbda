import { maskUrlSecrets } from '../../../src/engine/maskUrlSecrets';
import { ApiError, notFound } from '../../base/http/apiError';
import { hashOf } from '../../base/ids';
import { createPacer } from '../../base/letOthersPass';
import { maskArgs } from '../../base/maskSecrets';
import { translate } from '../../base/texts/language';
import type { Workspace, WorkspaceData } from '../../context';
import { disallowActionsByPrefix } from '../../workspaces/threads/allowedActions';
import {
  canUseSecret,
  decryptSecret,
  deleteSecret,
  findSecret,
  listSecrets,
  saveSecret,
} from '../../workspaces/vault/secrets';
import { findVaultItems, type Values } from './vaultValues';

/** An OAuth app that the user has registered with the service. */
export interface OAuthApp {
  clientId?: string;
  clientSecret?: string;
  scopes?: string[];
  redirectUri?: string;
}

export interface ProgramSetup {
  type: 'stdio';
  command: string;
  args: string[];
  env: Values;
}

export interface AddressSetup {
  type: 'http' | 'sse';
  url: string;
  headers: Values;
  oauth?: OAuthApp;
}

/** How a server is reached. Stored in the vault, because any part may contain a key. */
export type Setup = ProgramSetup | AddressSetup;

export interface ServerTool {
  name: string;
  description: string;
  inputSchema: Record<string, unknown>;
  isReading: boolean;
}

export interface ServerState {
  enabled: boolean;
  /** `required`: the user has to sign in. `key`: the server needs a key, or another one. */
  auth?: 'signed-in' | 'required' | 'key';
  /** Why the last request failed. */
  problem?: string;
  /**
   * Whether the server could not be reached or reported an internal error. It may work again
   * later.
   */
  isAway?: boolean;
  askedAt?: number;
  /** Whether a turn has waited in vain for the tools. */
  isSlow?: boolean;
  /** Absent until the tools were loaded. */
  tools?: ServerTool[];
  /** Hash of the `state` parameter of the current sign-in. */
  flow?: string;
  neededScopes?: string[];
}

export interface McpServer extends ServerState {
  name: string;
  /** Null if the vault's value cannot be decrypted with this engine's key. */
  setup: Setup | null;
}

/** What the vault holds for a server: its setup, a sign-in in progress, and a completed sign-in. */
type SealedPart = 'setup' | 'flow' | 'signIn';

const findSealed = (w: WorkspaceData, name: string, part: SealedPart) =>
  findSecret(w, 'mcp', `${name}.${part}`);

export function readSealed<Value>(w: WorkspaceData, name: string, part: SealedPart): Value | null {
  const secret = findSealed(w, name, part);
  try {
    return secret ? JSON.parse(decryptSecret(w, 'mcp', secret.id)) : null;
  } catch {
    return null;
  }
}

export function saveSealed(
  w: Workspace,
  name: string,
  part: SealedPart,
  value: object | null,
): void {
  const existing = findSealed(w, name, part);
  if (value === null) {
    if (existing) deleteSecret(w, 'mcp', existing.id);
    return;
  }
  const facts = { bots: 'all' as const };
  saveSecret(w, { kind: 'mcp', name: `${name}.${part}`, value: JSON.stringify(value), facts });
}

interface Row {
  name: string;
  record: string;
}

const readServer = (w: WorkspaceData, { name, record }: Row): McpServer => ({
  ...(JSON.parse(record) as ServerState),
  name,
  setup: readSealed<Setup>(w, name, 'setup'),
});

export const listServers = (w: WorkspaceData): McpServer[] =>
  w.db
    .all<Row>('SELECT name, record FROM mcpServers WHERE accountId = ? ORDER BY name', w.accountId)
    .map((row) => readServer(w, row));

const findRow = (w: WorkspaceData, name: string): Row | undefined =>
  w.db.first<Row>(
    'SELECT name, record FROM mcpServers WHERE accountId = ? AND name = ?',
    w.accountId,
    name,
  );

export function findServer(w: Workspace, name: string): McpServer {
  const row = findRow(w, name);
  if (!row) throw notFound('mcp_server');
  return readServer(w, row);
}

/**
 * Like `listServers()`, but others are answered in between. The tools of each server can be
 * megabytes.
 */
export async function listServersInSteps(w: WorkspaceData): Promise<McpServer[]> {
  const pace = createPacer();
  const names = w.db.all<Pick<Row, 'name'>>(
    'SELECT name FROM mcpServers WHERE accountId = ? ORDER BY name',
    w.accountId,
  );
  const servers: McpServer[] = [];
  for (const { name } of names) {
    await pace();
    const row = findRow(w, name);
    if (row) servers.push(readServer(w, row));
  }
  return servers;
}

export function addServer(w: Workspace, name: string, setup: Setup): McpServer {
  return w.db.transaction(() => {
    const added = w.db.run(
      'INSERT OR IGNORE INTO mcpServers (accountId, name, record) VALUES (?, ?, ?)',
      w.accountId,
      name,
      JSON.stringify({ enabled: false }),
    );
    if (added === 0) {
      throw new ApiError(409, 'name_taken', `There is already a server “${name}”.`, 'name');
    }
    saveSealed(w, name, 'setup', setup);
    return findServer(w, name);
  });
}

export function updateServerState(w: Workspace, name: string, change: Partial<ServerState>): void {
  const { name: _, setup: __, ...state } = findServer(w, name);
  w.db.run(
    'UPDATE mcpServers SET record = ? WHERE accountId = ? AND name = ?',
    JSON.stringify({ ...state, ...change }),
    w.accountId,
    name,
  );
}

/**
 * Returns a hash of the program or origin that a setup leads to. Keys and permissions are only
 * valid for the same target.
 */
export function getSetupTarget(setup: Setup | null): string {
  if (setup?.type === 'stdio') return hashOf(JSON.stringify([setup.command, setup.args]));
  return setup ? hashOf(new URL(setup.url).origin) : '';
}

/**
 * Clears the error about a key after the key was changed. Otherwise the server would not be
 * checked again.
 */
export function clearKeyFailure(w: Workspace, name: string): void {
  const { auth } = findServer(w, name);
  const clearedState = auth === 'key' ? { auth: undefined, problem: undefined } : {};
  updateServerState(w, name, { ...clearedState, askedAt: undefined });
}

export function updateServerSetup(
  w: Workspace,
  name: string,
  setup: Setup,
  enabled: boolean,
): void {
  w.db.transaction(() => {
    const previous = findServer(w, name);
    saveSealed(w, name, 'setup', setup);
    const resetState = {
      problem: undefined,
      isAway: undefined,
      askedAt: undefined,
      isSlow: undefined,
      tools: undefined,
    };
    const auth = previous.auth === 'signed-in' ? previous.auth : undefined;
    updateServerState(w, name, { enabled, auth, ...resetState });
    if (getSetupTarget(previous.setup) !== getSetupTarget(setup)) revokeTrust(w, name);
  });
}

/**
 * Deletes the sign-in and all "always allow" permissions, because the name now belongs to another
 * service.
 */
function revokeTrust(w: Workspace, name: string): void {
  saveSealed(w, name, 'signIn', null);
  saveSealed(w, name, 'flow', null);
  updateServerState(w, name, { auth: undefined, flow: undefined, neededScopes: undefined });
  disallowActionsByPrefix(w, getPermissionKey(name, ''));
}

/** Returns the key under which "always allow" is saved for a tool. */
export const getPermissionKey = (server: string, tool: string): string => `mcp:${server}:${tool}`;

const listValues = (setup: Setup): string[] =>
  setup.type === 'stdio'
    ? Object.values(setup.env)
    : [...Object.values(setup.headers), setup.oauth?.clientSecret ?? ''];

export const listServersWithItem = (w: Workspace, itemId: string): string[] =>
  listServers(w)
    .filter(({ setup }) => setup && listValues(setup).flatMap(findVaultItems).includes(itemId))
    .map(({ name }) => name);

export function canUseKeys(w: Workspace, { setup }: McpServer, botId: string): boolean {
  const needed = new Set(setup ? listValues(setup).flatMap(findVaultItems) : []);
  if (needed.size === 0) return true;
  return listSecrets(w, 'secret').every(
    (item) => !needed.has(item.id) || canUseSecret(item, botId),
  );
}

function describeSetup(setup: Setup) {
  if (setup.type === 'stdio') {
    const { type, command, args, env } = setup;
    return { type, command, args: maskArgs(args), envKeys: Object.keys(env) };
  }
  const { type, url, headers, oauth } = setup;
  return {
    type,
    url: maskUrlSecrets(url),
    headerKeys: Object.keys(headers),
    ...(oauth && {
      oauth: {
        clientId: oauth.clientId,
        clientSecretConfigured: oauth.clientSecret !== undefined,
      },
    }),
  };
}

/** The client only shows the beginning of a description in its list. */
const MAX_DESCRIPTION_LENGTH = 300;

export const describeTool = ({ name, description }: ServerTool) => ({
  name,
  description: description.trim().slice(0, MAX_DESCRIPTION_LENGTH),
});

const UNREADABLE = 'The saved values of this server cannot be read. Enter them again.';

/**
 * A server that has worked before counts as degraded; one that has never answered counts as
 * failed.
 */
function getHealth({ problem, isAway, tools }: McpServer): string | undefined {
  if (isAway && tools) return 'degraded';
  return problem ? 'failed' : tools && 'ok';
}

/**
 * Describes a server for the client. Secrets are left out, only their names are included. An
 * address or argument may contain a key that nobody can recognize, so devices that may not change
 * the server get `isSetupShown: false`.
 */
export function describeServer(w: Workspace, server: McpServer, isSetupShown = true) {
  const { name, setup, enabled, auth, problem, tools } = server;
  return {
    name,
    ...(setup && (isSetupShown ? describeSetup(setup) : { type: setup.type })),
    enabled,
    scope: 'person',
    auth,
    status: getHealth(server),
    tools: tools?.map(describeTool),
    error: setup ? problem && translate(w, problem) : translate(w, UNREADABLE),
  };
}
