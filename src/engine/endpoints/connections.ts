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
import { connectorNamesReady } from './connectorNames';

const serversPath = '/api/mcp/servers';
const serverPath = (serverId: string) => `${serversPath}/${encodeURIComponent(serverId)}`;

const readSaved =
  (sentName: string) =>
  (answer: unknown): McpServerSaved => {
    const body = asRecord(answer);
    const id = nonEmptyText(body.name) ?? sentName;
    return { ok: body.ok !== false, id, name: mcpServerLabel(id), enabled: asTrue(body.enabled) };
  };

/** Servers are addressed by their `id`, never by the label in `name`. */
export const connectionEndpoints = {
  getConnections: (core: RequestCore): Promise<ConnectedService[]> =>
    core.request('/api/connectors/connected', {}, normalizeConnections),

  async getBotMcpServers(core: RequestCore, botId: string): Promise<BotMcpServer[]> {
    await connectorNamesReady();
    const path = `/api/bots/${encodeURIComponent(botId)}/mcp-servers`;
    return core.request(path, {}, normalizeBotMcpServers);
  },

  async getMcpServers(core: RequestCore): Promise<McpServer[]> {
    await connectorNamesReady();
    return core.request(serversPath, {}, normalizeMcpConnections);
  },

  /** A new server always starts switched off. */
  async createMcpServer(
    core: RequestCore,
    fields: { name: string; [field: string]: unknown },
  ): Promise<McpServerSaved> {
    await connectorNamesReady();
    const body = { ...fields, enabled: false };
    return core.request(serversPath, jsonInit('POST', body), readSaved(fields.name));
  },

  async updateMcpServer(
    core: RequestCore,
    serverId: string,
    fields: { enabled?: boolean; [field: string]: unknown },
  ): Promise<McpServerSaved> {
    await connectorNamesReady();
    const body = { ...fields, enabled: fields.enabled === true };
    return core.request(serverPath(serverId), jsonInit('PUT', body), readSaved(serverId));
  },

  patchMcpServerEnabled: (
    core: RequestCore,
    serverId: string,
    isEnabled: boolean,
  ): Promise<{ ok: boolean; enabled: boolean }> =>
    core.request(serverPath(serverId), jsonInit('PATCH', { enabled: isEnabled }), (answer) => {
      const { ok, enabled } = asRecord(answer);
      return { ok: ok !== false, enabled: typeof enabled === 'boolean' ? enabled : isEnabled };
    }),

  testMcpServer: (core: RequestCore, serverId: string): Promise<McpServerTest> =>
    core.request(`${serverPath(serverId)}/test`, jsonInit('POST', {}), normalizeMcpTest),

  startMcpSignIn: (core: RequestCore, serverId: string): Promise<McpSignIn> =>
    core.request(`${serverPath(serverId)}/sign-in`, jsonInit('POST', {}), normalizeMcpSignIn),

  materializeStagingMintManifest: (
    core: RequestCore,
    serviceId: string,
    manifestJson: string,
  ): Promise<MintManifestResult> =>
    core.request(
      STAGING_MINT_PATH,
      jsonInit('POST', { serviceId, manifestJson }),
      normalizeMintManifest,
    ),

  getMintDesktopCapabilities675: (core: RequestCore, timeoutMs = 2000): Promise<unknown> =>
    core.request(
      '/api/tolva-connector-mint/capabilities',
      { cache: 'no-store' },
      undefined,
      timeoutMs,
    ),

  materializeMintDesktop675: (
    core: RequestCore,
    serviceId: string,
    manifestJson: string,
    manifestSha256: string,
    credHost: string,
  ): Promise<MintDesktopResult> =>
    core.request(
      '/api/tolva-connector-mint/materialize',
      {
        ...jsonInit('POST', { serviceId, manifestJson, manifestSha256, credHost }),
        headers: csrfHeader,
      },
      normalizeMintDesktop,
    ),
};
