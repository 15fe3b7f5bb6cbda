import { patchMcpServerEnabled, testMcpServer } from '../../engine/endpoints/connections';
import { emitPageEvent } from '../../engine/pageEvents';
import type { McpServer } from '../../engine/records/workspaceTypes';
import type { ConnectorWorkspace } from './connectorWorkspace';
import { findConnectorSpec } from './findConnector';
import { googleTileFor } from './googleTiles';
import { clearPendingOAuth, isPendingOAuth, readPendingOAuth } from './pendingOAuth';
import { isSignedInServer, toolsToEnable } from './readTest';

let holdCount = 0;
let isRechecking = false;
const serversInProgress = new Set<string>();

/**
 * Stops servers from being enabled automatically while the catalogue is open. The catalogue
 * completes sign-ins itself and shows the result on its cards.
 */
export function holdAutoEnable(isHeld: boolean): void {
  holdCount = Math.max(0, holdCount + (isHeld ? 1 : -1));
}

/** Tests a server and enables it if bots can read from it. */
async function enableWhenReadable({ engine }: ConnectorWorkspace, id: string): Promise<boolean> {
  const result = await testMcpServer(engine.api, id);
  if (!toolsToEnable(result).enable) {
    // A server without tools stays off for good. After a failed test the sign-in stays pending,
    // and the server is tested again later.
    if (result.ok && !result.error) clearPendingOAuth(id);
    return false;
  }
  // Meanwhile the catalogue may have been opened, or another tab may have enabled the server.
  if (holdCount > 0 || !isPendingOAuth(id)) return false;
  await patchMcpServerEnabled(engine.api, id, true);
  clearPendingOAuth(id);
  return true;
}

/**
 * Enables the servers with a pending sign-in that pass their test. Returns the ids of those that
 * were enabled.
 */
export async function autoEnablePendingServers(
  workspace: ConnectorWorkspace,
  servers: readonly McpServer[],
): Promise<string[]> {
  if (holdCount > 0) return [];
  const enabled: string[] = [];
  for (const id of readPendingOAuth().keys()) {
    const server = servers.find((one) => one.id === id);
    if (!server || !isSignedInServer(server)) continue;
    if (server.enabled) {
      clearPendingOAuth(id);
      continue;
    }
    if (serversInProgress.has(id) || !isPendingOAuth(id)) continue;
    serversInProgress.add(id);
    try {
      if (await enableWhenReadable(workspace, id)) enabled.push(id);
    } catch {
      // The server stays pending, so the next check tries again.
    } finally {
      serversInProgress.delete(id);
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

/** Enables servers whose sign-in was completed in another tab. */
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
