import { hideInAddress, hideInArgs } from '../../base/hidden';
import { notFound, Refusal } from '../../base/http/refusal';
import { hashOf } from '../../base/ids';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import {
  deleteSecret,
  keepSecret,
  listSecrets,
  mayUse,
  openSecret,
} from '../../homes/safe/secrets';
import { disallowAll } from '../../homes/threads/decisions';
import { type Values, vaultItemsIn } from './values';

/** An app that the user has registered with the service. */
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

/** How a server is reached. All of it lies in the safe: any part may hold a key. */
export type Setup = ProgramSetup | AddressSetup;

export interface ServerTool {
  name: string;
  description: string;
  inputSchema: Record<string, unknown>;
  /** Whether the server says that it changes nothing. */
  isReading: boolean;
}

/** What the engine has learned of a server. */
export interface ServerState {
  enabled: boolean;
  /** `required`: the user has to sign in. `key`: it wants a key, or another one. */
  auth?: 'signed-in' | 'required' | 'key';
  /** Why it did not answer when it was last asked. */
  problem?: string;
  /** Whether it could not be reached, or had a problem of its own. */
  isAway?: boolean;
  askedAt?: number;
  /** Absent until it was asked for them. */
  tools?: ServerTool[];
  /** The hash of the word by which a sign-in comes back. */
  flow?: string;
  /** The rights that the last sign-in did not give and a tool needs. */
  neededScopes?: string[];
}

export interface Server extends ServerState {
  name: string;
  /** Null when the safe cannot be opened with the key of this engine. */
  setup: Setup | null;
}

/** Things of a server in the safe: how it is reached, a sign-in under way, and a finished one. */
type Part = 'setup' | 'flow' | 'signIn';

const findSealed = (w: Workspace, name: string, part: Part) =>
  listSecrets(w, 'mcp').find((secret) => secret.name === `${name}.${part}`);

export function readSealed<Value>(w: Workspace, name: string, part: Part): Value | null {
  const secret = findSealed(w, name, part);
  try {
    return secret ? JSON.parse(openSecret(w, 'mcp', secret.id)) : null;
  } catch {
    return null;
  }
}

export function seal(w: Workspace, name: string, part: Part, value: object | null): void {
  const known = findSealed(w, name, part);
  if (value === null) {
    if (known) deleteSecret(w, 'mcp', known.id);
    return;
  }
  const facts = { bots: 'all' as const };
  keepSecret(w, { kind: 'mcp', name: `${name}.${part}`, value: JSON.stringify(value), facts });
}

interface Row {
  name: string;
  record: string;
}

const readServer = (w: Workspace, { name, record }: Row): Server => ({
  ...(JSON.parse(record) as ServerState),
  name,
  setup: readSealed<Setup>(w, name, 'setup'),
});

export const listServers = (w: Workspace): Server[] =>
  w.db
    .all<Row>('SELECT name, record FROM mcpServers WHERE accountId = ? ORDER BY name', w.accountId)
    .map((row) => readServer(w, row));

export function findServer(w: Workspace, name: string): Server {
  const row = w.db.first<Row>(
    'SELECT name, record FROM mcpServers WHERE accountId = ? AND name = ?',
    w.accountId,
    name,
  );
  if (!row) throw notFound('mcp_server');
  return readServer(w, row);
}

export function addServer(w: Workspace, name: string, setup: Setup): Server {
  return w.db.transaction(() => {
    const added = w.db.run(
      'INSERT OR IGNORE INTO mcpServers (accountId, name, record) VALUES (?, ?, ?)',
      w.accountId,
      name,
      JSON.stringify({ enabled: false }),
    );
    if (added === 0) {
      throw new Refusal(409, 'name_taken', `There is a server “${name}” already.`, 'name');
    }
    seal(w, name, 'setup', setup);
    return findServer(w, name);
  });
}

export function changeState(w: Workspace, name: string, change: Partial<ServerState>): void {
  const { name: _, setup: __, ...state } = findServer(w, name);
  w.db.run(
    'UPDATE mcpServers SET record = ? WHERE accountId = ? AND name = ?',
    JSON.stringify({ ...state, ...change }),
    w.accountId,
    name,
  );
}

/** A mark of the place to which a setup leads. What was entrusted to one place goes to no other. */
export function placeOf(setup: Setup | null): string {
  if (setup?.type === 'stdio') return hashOf(JSON.stringify([setup.command, setup.args]));
  return setup ? hashOf(new URL(setup.url).origin) : '';
}

/** What a server said of its key was said of another one. Nobody would ask it again otherwise. */
export function forgetLock(w: Workspace, name: string): void {
  const { auth } = findServer(w, name);
  const known = auth === 'key' ? { auth: undefined, problem: undefined } : {};
  changeState(w, name, { ...known, askedAt: undefined });
}

export function changeSetup(w: Workspace, name: string, setup: Setup, enabled: boolean): void {
  w.db.transaction(() => {
    const before = findServer(w, name);
    seal(w, name, 'setup', setup);
    const unknown = { problem: undefined, isAway: undefined, askedAt: undefined, tools: undefined };
    const auth = before.auth === 'signed-in' ? before.auth : undefined;
    changeState(w, name, { enabled, auth, ...unknown });
    if (placeOf(before.setup) !== placeOf(setup)) forgetTrust(w, name);
  });
}

/** Another service has taken the name: the sign-in and every "always allow" were not meant for it. */
function forgetTrust(w: Workspace, name: string): void {
  seal(w, name, 'signIn', null);
  seal(w, name, 'flow', null);
  changeState(w, name, { auth: undefined, flow: undefined, neededScopes: undefined });
  disallowAll(w, allowKeyOf(name, ''));
}

/** Under which name "always allow" is kept for one tool. */
export const allowKeyOf = (server: string, tool: string): string => `mcp:${server}:${tool}`;

const valuesOf = (setup: Setup): string[] =>
  setup.type === 'stdio'
    ? Object.values(setup.env)
    : [...Object.values(setup.headers), setup.oauth?.clientSecret ?? ''];

/** The servers that cannot be reached without an item of the vault. */
export const serversWithItem = (w: Workspace, itemId: string): string[] =>
  listServers(w)
    .filter(({ setup }) => setup && valuesOf(setup).flatMap(vaultItemsIn).includes(itemId))
    .map(({ name }) => name);

/** Whether a bot may use each key of the vault that the server is reached with. */
export function mayUseKeys(w: Workspace, { setup }: Server, botId: string): boolean {
  const needed = new Set(setup ? valuesOf(setup).flatMap(vaultItemsIn) : []);
  if (needed.size === 0) return true;
  return listSecrets(w, 'secret').every((item) => !needed.has(item.id) || mayUse(item, botId));
}

function describeSetup(setup: Setup) {
  if (setup.type === 'stdio') {
    const { type, command, args, env } = setup;
    return { type, command, args: hideInArgs(args), envKeys: Object.keys(env) };
  }
  const { type, url, headers, oauth } = setup;
  return {
    type,
    url: hideInAddress(url),
    headerKeys: Object.keys(headers),
    ...(oauth && {
      oauth: {
        clientId: oauth.clientId,
        clientSecretConfigured: oauth.clientSecret !== undefined,
      },
    }),
  };
}

/** As much of a description as people read in a list. */
const MAX_WORDS = 300;

export const describeTool = ({ name, description }: ServerTool) => ({
  name,
  description: description.trim().slice(0, MAX_WORDS),
});

const UNREADABLE = 'The saved values of this server cannot be read. Enter them again.';

/** A service that has worked before is back soon; what has never answered is not connected yet. */
function healthOf({ problem, isAway, tools }: Server): string | undefined {
  if (isAway && tools) return 'degraded';
  return problem ? 'failed' : tools && 'ok';
}

/** A server as the client reads it: of its secrets only the names. */
export function describeServer(w: Workspace, server: Server) {
  const { name, setup, enabled, auth, problem, tools } = server;
  return {
    name,
    ...(setup && describeSetup(setup)),
    enabled,
    scope: 'person',
    auth,
    status: healthOf(server),
    tools: tools?.map(describeTool),
    error: setup ? problem && phrase(w, problem) : phrase(w, UNREADABLE),
  };
}
