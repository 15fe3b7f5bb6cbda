import type { ConnectorSpec } from '../../engine/connectors/types';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { connectorCatalog } from '../catalog/catalog';

interface Named {
  id: string;
  name: string;
}

function findNamed<Item extends Named>(items: readonly Item[], idOrName: string) {
  const wanted = idOrName.toLowerCase();
  return items.find(({ id, name }) => id.toLowerCase() === wanted || name.toLowerCase() === wanted);
}

export const findConnectorSpec = (idOrName: string): ConnectorSpec | undefined =>
  findNamed(connectorCatalog, idOrName);

export const findMcpServerByName = (
  servers: readonly McpServer[],
  idOrName: string,
): McpServer | undefined => findNamed(servers, idOrName);
