import { jsonInit } from '../callApi';
import { csrfHeader, type RequestCore, STAGING_MINT_PATH } from '../client/core';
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
import { connectorNamesReady } from './connectorNames';

const serversPath = '/api/mcp/servers';

/** Servers are addressed by their `id`, never by the label in `name`. */
const serverPath = (serverId: string) => `${serversPath}/${encodeURIComponent(serverId)}`;

const readSaved =
  (sentName: string) =>
  (answer: unknown): McpServerSaved => {
    const body = asRecord(answer);
    const id = nonEmptyText(body.name) ?? sentName;
    return { ok: body.ok !== false, id, name: mcpServerLabel(id), enabled: asTrue(body.enabled) };
  };

export const getConnections = (client: RequestCore): Promise<ConnectedService[]> =>
  client.request('/api/connectors/connected', {}, normalizeConnections);

export async function getBotMcpServers(
  client: RequestCore,
  botId: string,
): Promise<BotMcpServer[]> {
  await connectorNamesReady();
  const path = `${botPath(botId)}/mcp-servers`;
  return client.request(path, {}, normalizeBotMcpServers);
}

export async function getMcpServers(client: RequestCore): Promise<McpServer[]> {
  await connectorNamesReady();
  return client.request(serversPath, {}, normalizeMcpConnections);
}

/** A new server always starts switched off. */
export async function createMcpServer(
  client: RequestCore,
  fields: { name: string; [field: string]: unknown },
): Promise<McpServerSaved> {
  await connectorNamesReady();
  const body = { ...fields, enabled: false };
  return client.request(serversPath, jsonInit('POST', body), readSaved(fields.name));
}

export async function updateMcpServer(
  client: RequestCore,
  serverId: string,
  fields: { enabled?: boolean; [field: string]: unknown },
): Promise<McpServerSaved> {
  await connectorNamesReady();
  const body = { ...fields, enabled: fields.enabled === true };
  return client.request(serverPath(serverId), jsonInit('PUT', body), readSaved(serverId));
}

export const patchMcpServerEnabled = (
  client: RequestCore,
  serverId: string,
  isEnabled: boolean,
): Promise<{ ok: boolean; enabled: boolean }> =>
  client.request(serverPath(serverId), jsonInit('PATCH', { enabled: isEnabled }), (answer) => {
    const { ok, enabled } = asRecord(answer);
    return { ok: ok !== false, enabled: typeof enabled === 'boolean' ? enabled : isEnabled };
  });

/** A server's program may have to be fetched from the internet first. */
const TEST_TIMEOUT = 60_000;

export const testMcpServer = (client: RequestCore, serverId: string): Promise<McpServerTest> =>
  client.request(
    `${serverPath(serverId)}/test`,
    jsonInit('POST', {}),
    normalizeMcpTest,
    TEST_TIMEOUT,
  );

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
