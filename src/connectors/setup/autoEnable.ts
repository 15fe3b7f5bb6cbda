import { patchMcpServerEnabled, testMcpServer } from '../../engine/endpoints/connections';
import { emitPageEvent } from '../../engine/pageEvents';
import type { McpServer } from '../../engine/records/workspaceTypes';
import type { ConnectorWorkspace } from './connectorWorkspace';
import { findConnectorSpec } from './findConnector';
import { googleTileFor } from './googleTiles';
import { clearPendingOAuth, isPendingOAuth, readPendingOAuth } from './pendingOAuth';
import { isSignedInServer, toolsToEnable } from './readTest';

let holds = 0;
let isRechecking = false;
const inWork = new Set<string>();

/** While the catalogue is open, it finishes the sign-ins itself and says so on their cards. */
export function holdAutoEnable(isHeld: boolean): void {
  holds = Math.max(0, holds + (isHeld ? 1 : -1));
}

/** Switches a server on once it has shown that it can be read. */
async function enableWhenReadable({ engine }: ConnectorWorkspace, id: string): Promise<boolean> {
  const result = await testMcpServer(engine.api, id);
  if (!toolsToEnable(result).enable) {
    // A server without tools stays off; one that failed is asked again later.
    if (result.ok && !result.error) clearPendingOAuth(id);
    return false;
  }
  // The catalogue may have been opened meanwhile, or another tab was faster.
  if (holds > 0 || !isPendingOAuth(id)) return false;
  await patchMcpServerEnabled(engine.api, id, true);
  clearPendingOAuth(id);
  return true;
}

/** Resolves to the ids of the servers whose sign-in is done and that now are on. */
export async function autoEnablePendingServers(
  workspace: ConnectorWorkspace,
  servers: readonly McpServer[],
): Promise<string[]> {
  if (holds > 0) return [];
  const enabled: string[] = [];
  for (const id of readPendingOAuth().keys()) {
    const server = servers.find((one) => one.id === id);
    if (!server || !isSignedInServer(server)) continue;
    if (server.enabled) {
      clearPendingOAuth(id);
      continue;
    }
    if (inWork.has(id) || !isPendingOAuth(id)) continue;
    inWork.add(id);
    try {
      if (await enableWhenReadable(workspace, id)) enabled.push(id);
    } catch {
      // It stays pending: the next look tries again.
    } finally {
      inWork.delete(id);
    }
  }
  if (enabled.length === 0) return enabled;
  await workspace.settingsStore.loadMcpServers();
  for (const id of enabled) {
    const name = findConnectorSpec(id)?.name ?? googleTileFor(id)?.name ?? id;
    emitPageEvent('tolva:oauth-auto-on-seq64', { id, name });
  }
  return enabled;
}

/** Looks whether sign-ins that went on elsewhere are done by now. */
export async function recheckPendingOAuth(workspace: ConnectorWorkspace): Promise<string[]> {
  if (isRechecking || readPendingOAuth().size === 0) return [];
  isRechecking = true;
  try {
    const servers = await workspace.settingsStore.loadMcpServers();
    return servers ? await autoEnablePendingServers(workspace, servers) : [];
  } finally {
    isRechecking = false;
  }
}
