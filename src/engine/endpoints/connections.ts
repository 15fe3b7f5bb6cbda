/*
 * Manages connected services and MCP servers, and asks the engine to write connector manifests.
 * Functions that return server lists or saved servers first await `waitForConnectorNames`, because
 * their readers turn stored names into labels. Later requests must use the `id` from those
 * results, not the label. The manifest calls at the end are independent of this.
 */
import { jsonInit } from '../callApi';
import { csrfHeader, type RequestCore, STAGING_MINT_PATH } from '../client/requestCore';
import { asRecord, asTrue, nonEmptyText } from '../records/coerce';
import {
  mcpServerLabel,
  normalizeBotMcpServers,
  normalizeConnections,
  normalizeMcpConnections,
  normalizeMcpSignIn,
  normalizeMcpTest,
  normalizeMintDesktop,
  normalizeMintManifest,
} from '../records/workspaceConnections';
import type {
  BotMcpServer,
  ConnectedService,
  McpServer,
  McpServerSaved,
  McpServerTest,
  McpSignIn,
  MintDesktopResult,
  MintManifestResult,
} from '../records/workspaceTypes';
import { botPath } from './botPath';
import { waitForConnectorNames } from './connectorNames';

const serversPath = '/api/mcp/servers';

/** Takes the `id` of a server. Its `name` is only a label. */
const serverPath = (serverId: string) => `${serversPath}/${encodeURIComponent(serverId)}`;

/**
 * Takes the sent name first and the response later, so that it can serve as a reader for
 * `client.request`. The engine's own name has priority: if 'mail' was sent and the response says
 * 'mail-2', the id is 'mail-2'. Only an explicit `ok: false` counts as a failure.
 */
const readSavedServer =
  (sentName: string) =>
  (response: unknown): McpServerSaved => {
    const body = asRecord(response);
    const id = nonEmptyText(body.name) ?? sentName;
    return { ok: body.ok !== false, id, name: mcpServerLabel(id), enabled: asTrue(body.enabled) };
  };

export const getConnections = (client: RequestCore): Promise<ConnectedService[]> =>
  client.request('/api/connectors/connected', {}, normalizeConnections);

export async function getBotMcpServers(
  client: RequestCore,
  botId: string,
): Promise<BotMcpServer[]> {
  await waitForConnectorNames();
  const path = `${botPath(botId)}/mcp-servers`;
  return client.request(path, {}, normalizeBotMcpServers);
}

export async function getMcpServers(client: RequestCore): Promise<McpServer[]> {
  // Must come before the request, as the response is labelled as soon as it arrives.
  await waitForConnectorNames();
  return client.request(serversPath, {}, normalizeMcpConnections);
}

/** Adds an MCP server. It stays disabled until the user enables it. */
export async function createMcpServer(
  client: RequestCore,
  fields: { name: string; [field: string]: unknown },
): Promise<McpServerSaved> {
  await waitForConnectorNames();
  // `enabled: false` stands after the spread and so overrides a value from the caller.
  const body = { ...fields, enabled: false };
  return client.request(serversPath, jsonInit('POST', body), readSavedServer(fields.name));
}

/**
 * Always sends `enabled`, and anything but true becomes false. To change another field of a
 * running server, pass `enabled: true` as well, or the server is switched off.
 */
export async function updateMcpServer(
  client: RequestCore,
  serverId: string,
  fields: { enabled?: boolean; [field: string]: unknown },
): Promise<McpServerSaved> {
  await waitForConnectorNames();
  const body = { ...fields, enabled: fields.enabled === true };
  return client.request(serverPath(serverId), jsonInit('PUT', body), readSavedServer(serverId));
}

/**
 * Changes the switch alone and leaves the other fields out of the request. It returns no label, so
 * it need not wait for the connector names.
 */
export const patchMcpServerEnabled = (
  client: RequestCore,
  serverId: string,
  isEnabled: boolean,
): Promise<{ ok: boolean; enabled: boolean }> =>
  client.request(serverPath(serverId), jsonInit('PATCH', { enabled: isEnabled }), (response) => {
    const { ok, enabled } = asRecord(response);
    // If the engine does not report the state as a boolean, the requested one is assumed.
    return { ok: ok !== false, enabled: typeof enabled === 'boolean' ? enabled : isEnabled };
  });

/** In ms. The engine may have to download the program of the server first. */
const TEST_TIMEOUT = 60_000;

export const testMcpServer = (client: RequestCore, serverId: string): Promise<McpServerTest> =>
  client.request(
    `${serverPath(serverId)}/test`,
    jsonInit('POST', {}),
    normalizeMcpTest,
    TEST_TIMEOUT,
  );

/**
 * The sign-in address in the result can be missing, for example if the engine sent one that is not
 * a web address.
 */
export const startMcpSignIn = (client: RequestCore, serverId: string): Promise<McpSignIn> =>
  client.request(`${serverPath(serverId)}/sign-in`, jsonInit('POST', {}), normalizeMcpSignIn);

export const materializeStagingMintManifest = (
  client: RequestCore,
  serviceId: string,
  manifestJson: string,
): Promise<MintManifestResult> =>
  client.request(
    STAGING_MINT_PATH,
    jsonInit('POST', { serviceId, manifestJson }),
    normalizeMintManifest,
  );

/**
 * Returns the response unchecked, as no reader is passed. 'no-store' keeps a cached answer from
 * hiding a change in the capabilities, and the default limit is two seconds.
 */
export const getMintDesktopCapabilities675 = (
  client: RequestCore,
  timeoutMs = 2000,
): Promise<unknown> =>
  client.request(
    '/api/tolva-connector-mint/capabilities',
    { cache: 'no-store' },
    undefined,
    timeoutMs,
  );

/**
 * Sends the hash and the credential host along with the manifest, plus the CSRF header, none of
 * which the staging variant passes. Hash and manifest text must belong together; they are not
 * compared here.
 */
export const materializeMintDesktop675 = (
  client: RequestCore,
  serviceId: string,
  manifestJson: string,
  manifestSha256: string,
  credHost: string,
): Promise<MintDesktopResult> =>
  client.request(
    '/api/tolva-connector-mint/materialize',
    {
      ...jsonInit('POST', { serviceId, manifestJson, manifestSha256, credHost }),
      headers: csrfHeader,
    },
    normalizeMintDesktop,
  );
