import type { LucideIcon } from 'lucide-react';
import { Calendar, FileText, HardDrive, Mail, Server, Table } from 'lucide-react';
import type { ConnectorSpec } from '../../engine/connectors/types';
import type { ConnectedService, McpServer } from '../../engine/records/workspaceTypes';
import { isVendorConnectorName } from '../../i18n/serviceNames';
import { translate } from '../../i18n/translate';
import { connectorCatalog } from '../catalog/catalog';
import { isAggregatorConnector } from '../catalog/groups';
import { isProviderDegraded } from '../catalog/health';
import { CONNECTOR_ICONS } from '../catalog/icons';
import {
  connectorCategoryText,
  connectorSubtitleText,
  localizedConnectorName,
} from '../catalog/texts';
import { findMcpServerByName } from '../setup/findConnector';
import { GOOGLE_APP_TILES, type GoogleAppTile } from '../setup/googleTiles';
import { isSignedInServer } from '../setup/readTest';
import { type AppCategory, connectionCategory, guessAppCategory } from './appCategories';
import { serverTrouble } from './serverTrouble';
import { tileColour } from './tileColour';

export interface AppSheetItem {
  id: string;
  name: string;
  description: string;
  cat: AppCategory;
  /** "off": signed in, but not switched on. "pending": the engine is looking at it. */
  status: 'connected' | 'off' | 'authorize' | 'connect' | 'pending';
  /** Missing where the id tells which icon fits. */
  icon?: LucideIcon;
  tile: string;
  spec?: ConnectorSpec;
  google64?: true;
  mail64?: true;
  degraded67?: boolean;
  /** Why bots cannot use it although it is on. */
  trouble?: string;
}

interface AppRowsInput {
  connections: readonly ConnectedService[];
  servers: readonly McpServer[];
  language: string;
  /** The addresses of the mailboxes that work. */
  mailboxes: readonly string[];
}

type Status = AppSheetItem['status'];

const googleIcons: Record<GoogleAppTile['id'], LucideIcon> = {
  'google-gmail': Mail,
  'google-calendar': Calendar,
  'google-drive': HardDrive,
  'google-docs': FileText,
  'google-sheets': Table,
};

const isSame = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

function statusOf(server: McpServer | undefined, withoutServer: Status): Status {
  if (server?.enabled) return 'connected';
  return isSignedInServer(server) ? 'off' : withoutServer;
}

function connectorRow(
  spec: ConnectorSpec,
  server: McpServer | undefined,
  language: string,
): AppSheetItem {
  const needsSignIn = spec.release === 'wave3a' || spec.authMode === 'oauth_dcr';
  return {
    id: spec.id,
    name: localizedConnectorName(spec, language),
    description: connectorSubtitleText(spec, language) ?? connectorCategoryText(spec, language),
    cat: isAggregatorConnector(spec) ? 'multi' : guessAppCategory(spec.category),
    status: statusOf(server, needsSignIn ? 'authorize' : 'connect'),
    icon: CONNECTOR_ICONS[spec.icon],
    tile: tileColour(spec.id),
    spec,
    degraded67: isProviderDegraded(spec.id, server),
    trouble: serverTrouble(server),
  };
}

function connectionRow({ id, name, connected, pending }: ConnectedService): AppSheetItem {
  const [status, description]: [Status, string] = connected
    ? ['connected', translate('Доступно для сценариев Tolva')]
    : pending
      ? ['pending', translate('Подключение проверяется')]
      : ['connect', translate('Подключите, чтобы боты могли работать с этим сервисом')];
  return { id, name, description, cat: connectionCategory(id), status, tile: tileColour(id) };
}

const mailboxRow = (language: string, mailboxes: readonly string[]): AppSheetItem => {
  const [name, hint] =
    language === 'en'
      ? ['Other Email (IMAP/SMTP)', 'Any custom domain, iCloud, Fastmail, Zoho']
      : ['Другая почта (IMAP/SMTP)', 'Свой домен, iCloud, Fastmail, Zoho'];
  return {
    id: 'other-email',
    name,
    description: mailboxes.join(', ') || hint,
    cat: 'communication',
    status: mailboxes.length > 0 ? 'connected' : 'connect',
    icon: Mail,
    tile: '#64748B',
    mail64: true,
  };
};

const serverRow = (server: McpServer): AppSheetItem => ({
  id: server.id,
  name: server.name,
  description: translate(server.scope === 'person' ? 'Личный MCP' : 'Общий MCP'),
  cat: 'mcp',
  status: server.enabled ? 'connected' : 'connect',
  icon: Server,
  tile: '#475569',
  degraded67: isProviderDegraded(server.id, server),
  trouble: serverTrouble(server),
});

/** One list of all that is connected or could be, each thing in it once. */
export function buildAppRows(input: AppRowsInput): AppSheetItem[] {
  const { connections, servers, language, mailboxes } = input;
  const rows: AppSheetItem[] = [];
  const taken = new Set<string>();
  const isTaken = (id: string) => taken.has(id.toLowerCase());
  const add = (row: AppSheetItem, server?: McpServer) => {
    for (const id of [row.id, server?.id, server?.name]) if (id) taken.add(id.toLowerCase());
    rows.push(row);
  };
  const isConnection = (id: string) => connections.some((one) => isSame(one.id, id));
  const addConnector = (spec: ConnectorSpec) => {
    const server = servers.find((one) => isSame(one.id, spec.id) || isSame(one.name, spec.name));
    add(connectorRow(spec, server, language), server);
  };

  for (const { id, name, ru, en, cat, tile } of GOOGLE_APP_TILES) {
    if (isConnection(id)) continue;
    const server = findMcpServerByName(servers, id);
    const description = language === 'en' ? en : ru;
    const status = statusOf(server, 'authorize');
    const icon = googleIcons[id];
    const trouble = serverTrouble(server);
    add({ id, name, description, cat, status, icon, tile, google64: true, trouble }, server);
  }
  add(mailboxRow(language, mailboxes));

  const promoted = connectorCatalog.filter(
    ({ id, release }) => release === 'wave3a' && !isConnection(id),
  );
  const isMulti = ({ group }: ConnectorSpec) => group === 'aggregators';
  promoted.filter(isMulti).forEach(addConnector);
  promoted.filter((spec) => !isMulti(spec)).forEach(addConnector);

  for (const connection of connections) {
    if (!isVendorConnectorName(connection.id)) add(connectionRow(connection));
  }
  for (const spec of connectorCatalog) if (!isTaken(spec.id)) addConnector(spec);
  for (const server of servers) {
    if (!isTaken(server.id) && !isTaken(server.name)) add(serverRow(server), server);
  }
  return rows;
}
