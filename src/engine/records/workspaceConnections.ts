/*
 * Normalizes the answers about connected services, MCP servers and their sign-in, and the two Mint
 * results. Lists of services and servers keep the engine's name as the id and get a separate
 * display name, so that requests can use the one and the interface the other. The Mint desktop
 * result extends the manifest result with a command, its arguments and its environment, and
 * applies a stricter success check.
 */
import { connectorDisplayName, toolkitDisplayName } from '../../i18n/serviceNames';
import {
  asList,
  asRecord,
  asSentText,
  asTrue,
  collect,
  collectEntries,
  httpUrlOrNull,
  isRecord,
  nonEmptyText,
} from './coerce';
import { byName, optionalId, optionalLabel } from './workspaceFields';
import type {
  BotMcpServer,
  ConnectedService,
  McpServer,
  McpServerTest,
  McpSignIn,
  MintDesktopResult,
  MintManifestResult,
} from './workspaceTypes';

export function normalizeConnections(response: unknown): ConnectedService[] {
  // The services arrive as a record whose keys are the ids, not as a list. A malformed value still
  // yields an entry for its key.
  const services = Object.entries(asRecord(asRecord(response).services));
  return services
    .map(([id, value]) => {
      const service = asRecord(value);
      return {
        id,
        name: toolkitDisplayName(id),
        connected: asTrue(service.connected),
        pending: asTrue(service.pending),
        status: optionalId(service.status),
      };
    })
    .sort(byName);
}

/**
 * Falls back to the name itself when there is no display name, so the label is not empty for a
 * server that has a name.
 */
export const mcpServerLabel = (name: string): string => connectorDisplayName(name, 'MCP') || name;

function normalizeMcpConnection(value: unknown): McpServer | null {
  const entry = asRecord(value);
  // The engine identifies a server by its name, so this exact text becomes the id. An entry
  // without it is dropped, since nothing could refer to it.
  const id = nonEmptyText(entry.name);
  if (id === null) return null;
  const oauth = asRecord(entry.oauth);
  // The secret flag has three states: undefined if the entry has no oauth, otherwise true or
  // false. An unknown scope counts as 'team'.
  return {
    id,
    name: mcpServerLabel(id),
    enabled: asTrue(entry.enabled),
    scope: entry.scope === 'person' ? 'person' : 'team',
    hasApps: asTrue(entry.hasApps),
    oauthClientId: optionalId(oauth.clientId),
    oauthClientSecretConfigured: entry.oauth ? asTrue(oauth.clientSecretConfigured) : undefined,
    authState: optionalId(entry.auth),
    healthStatus: optionalId(entry.status) ?? optionalId(entry.health),
  };
}

/**
 * Sorts by the display name, which can differ from the order of the ids.
 */
export const normalizeMcpConnections = (response: unknown): McpServer[] =>
  collect(asRecord(response).servers, normalizeMcpConnection).sort(byName);

/**
 * Unlike the list above, this one keeps the order of the engine.
 */
export const normalizeBotMcpServers = (response: unknown): BotMcpServer[] =>
  collect(asRecord(response).servers, (entry) => {
    const { name, on } = asRecord(entry);
    const id = nonEmptyText(name);
    return id === null ? null : { id, name: mcpServerLabel(id), on: asTrue(on) };
  });

export function normalizeMcpTest(response: unknown): McpServerTest {
  const body = asRecord(response);
  // The error may be a text or a record with a message. Both forms end up as one text.
  const error = optionalLabel(body.error) ?? optionalLabel(asRecord(body.error).message);
  // A missing ok counts as success, but an error message makes the test fail even beside ok: true.
  // An empty tool list gives undefined instead of 0.
  return {
    ok: body.ok !== false && error === undefined,
    toolsCount: asList(body.tools).length || undefined,
    error,
  };
}

export function normalizeMcpSignIn(response: unknown): McpSignIn {
  const body = asRecord(response);
  const auth = asRecord(body.auth);
  return {
    flowId: optionalId(auth.flowId) ?? optionalId(body.flowId),
    authorizationUrl:
      httpUrlOrNull(auth.authorizationUrl) ?? httpUrlOrNull(body.authorizationUrl) ?? undefined,
  };
}

export function normalizeMintManifest(response: unknown): MintManifestResult {
  const body = asRecord(response);
  // Just an explicit false counts as failure here. The desktop result replaces this value.
  return {
    ok: body.ok !== false,
    manifestPath: asSentText(body.manifestPath),
    manifestSha256: asSentText(body.manifestSha256),
    credHost: asSentText(body.credHost),
    allowedRoot: asSentText(body.allowedRoot),
    runnerPath: asSentText(body.runnerPath),
  };
}

/**
 * Replaces an argument that is not a text. No valid command contains this character, so the check
 * before the start rejects it.
 */
const invalidArgument = '\0';

export function normalizeMintDesktop(response: unknown): MintDesktopResult {
  const body = asRecord(response);
  // The spread must come first, because the line after it overrides the lenient ok of the manifest
  // with a value that has to be confirmed by the engine.
  return {
    ...normalizeMintManifest(response),
    ok: asTrue(body.ok),
    command: asSentText(body.command),
    args: asList(body.args).map((arg) => (typeof arg === 'string' ? arg : invalidArgument)),
    env: isRecord(body.env) ? collectEntries(body.env, (value) => asSentText(value)) : null,
  };
}
