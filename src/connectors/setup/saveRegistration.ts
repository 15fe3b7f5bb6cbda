import { createMcpServer, updateMcpServer } from '../../engine/endpoints/connections';
import type { McpServer } from '../../engine/records/workspaceTypes';
import type { ConnectorWorkspace } from './connectorWorkspace';
import type { ConnectorRegistration } from './registration';

export const findServer = (
  { settingsStore }: Pick<ConnectorWorkspace, 'settingsStore'>,
  id: string,
): McpServer | undefined => settingsStore.get().mcpServers.find((server) => server.id === id);

/**
 * Creates the server in the off state, or updates an existing server without switching it on or
 * off.
 */
export async function saveRegistration(
  workspace: ConnectorWorkspace,
  { payload }: ConnectorRegistration,
): Promise<void> {
  const { name, ...fields } = payload;
  const server = findServer(workspace, name);
  const { api } = workspace.engine;
  if (server) await updateMcpServer(api, server.id, { ...fields, enabled: server.enabled });
  else await createMcpServer(api, payload);
}
