/*
 * Looks up connectors in the catalog and MCP servers in a given list by id or name, ignoring case.
 */
import type { ConnectorSpec } from '../../engine/connectors/types';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { connectorCatalog } from '../catalog/catalog';

interface Named {
  id: string;
  name: string;
}

/**
 * The first match in list order wins, so an earlier item matched by name hides a later one matched
 * by id.
 */
function findNamed<Item extends Named>(items: readonly Item[], idOrName: string) {
  const searched = idOrName.toLowerCase();
  return items.find(
    ({ id, name }) => id.toLowerCase() === searched || name.toLowerCase() === searched,
  );
}

export const findConnectorSpec = (idOrName: string): ConnectorSpec | undefined =>
  findNamed(connectorCatalog, idOrName);

export const findMcpServerByName = (
  servers: readonly McpServer[],
  idOrName: string,
): McpServer | undefined => findNamed(servers, idOrName);
