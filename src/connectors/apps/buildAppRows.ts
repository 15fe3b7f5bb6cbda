/*
 * Merges five sources into the one list of the apps screen: Google tiles, mail accounts, the
 * connector catalogue, connections and MCP servers. buildAppRows adds them in a fixed order, which
 * is also the order on the screen, and small builders turn each record into a row. A shared set of
 * lower-cased ids and names records what is already listed, so later steps can skip it. An app and
 * the server that provides it therefore share one row, whose status comes from the server.
 */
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
import { describeServerTrouble } from './describeServerTrouble';

export interface AppSheetItem {
  id: string;
  name: string;
  description: string;
  cat: AppCategory;
  /** "off": signed in but not enabled. "pending": the engine is checking the connection. */
  status: 'connected' | 'off' | 'authorize' | 'connect' | 'pending';
  /** Without an icon, one is selected by the id of the service. */
  icon?: LucideIcon;
  /**
   * Background colour of the icon, as a hex value.
   */
  tile: string;
  /**
   * Set only on rows that come from the connector catalogue.
   */
  spec?: ConnectorSpec;
  /**
   * Set only on rows built from GOOGLE_APP_TILES.
   */
  google64?: true;
  /**
   * Set only on the row for mail accounts, which stands for all of them together.
   */
  mail64?: true;
  degraded67?: boolean;
  /** Why bots cannot use the enabled service. */
  trouble?: string;
}

interface AppRowsInput {
  connections: readonly ConnectedService[];
  servers: readonly McpServer[];
  language: string;
  /** Addresses of the working mail accounts. */
  mailboxes: readonly string[];
}

type Status = AppSheetItem['status'];

/**
 * Typed by the ids of the tiles, so a new tile without an icon here fails the type check.
 */
const googleIcons: Record<GoogleAppTile['id'], LucideIcon> = {
  'google-gmail': Mail,
  'google-calendar': Calendar,
  'google-drive': HardDrive,
  'google-docs': FileText,
  'google-sheets': Table,
};

/**
 * The position of a colour matters: reordering the list or changing its length gives existing
 * services other colours.
 */
const TILE_PALETTE = [
  '#111827',
  '#2563EB',
  '#16A34A',
  '#DC2626',
  '#9333EA',
  '#EA580C',
  '#0891B2',
  '#DB2777',
  '#4F46E5',
  '#65A30D',
] as const;

/** Derives the colour from the id, so a service has the same colour everywhere. */
export function tileColour(id: string): string {
  // A hash in 32-bit arithmetic. Math.imul keeps the product within 32 bits, and >>> 0 makes the
  // sum unsigned, so the remainder below is never a negative index. An empty id gives 0 and thus
  // the first colour.
  let sum = 0;
  for (const character of id) sum = (Math.imul(sum, 31) + character.charCodeAt(0)) >>> 0;
  return TILE_PALETTE[sum % TILE_PALETTE.length] ?? TILE_PALETTE[0];
}

const equalsIgnoreCase = (one: string, other: string) => one.toLowerCase() === other.toLowerCase();

/**
 * Being enabled outranks everything else. The fallback is for a server that is absent or neither
 * enabled nor signed in, and depends on whether the app needs a sign-in or a plain connection.
 */
function getServerStatus(server: McpServer | undefined, fallback: Status): Status {
  if (server?.enabled) return 'connected';
  return isSignedInServer(server) ? 'off' : fallback;
}

function buildConnectorRow(
  spec: ConnectorSpec,
  server: McpServer | undefined,
  language: string,
): AppSheetItem {
  // These connectors offer "authorize" instead of "connect" while no enabled or signed-in server
  // exists for them.
  const needsSignIn = spec.release === 'wave3a' || spec.authMode === 'oauth_dcr';
  return {
    id: spec.id,
    name: localizedConnectorName(spec, language),
    description: connectorSubtitleText(spec, language) ?? connectorCategoryText(spec, language),
    cat: isAggregatorConnector(spec) ? 'multi' : guessAppCategory(spec.category),
    status: getServerStatus(server, needsSignIn ? 'authorize' : 'connect'),
    icon: CONNECTOR_ICONS[spec.icon],
    tile: tileColour(spec.id),
    spec,
    degraded67: isProviderDegraded(spec.id, server),
    trouble: describeServerTrouble(server),
  };
}

/**
 * `connected` is checked first, so a connection that is both connected and pending is shown as
 * connected.
 */
function buildConnectionRow({ id, name, connected, pending }: ConnectedService): AppSheetItem {
  const [status, description]: [Status, string] = connected
    ? ['connected', translate('Доступно для сценариев Tolva')]
    : pending
      ? ['pending', translate('Подключение проверяется')]
      : ['connect', translate('Подключите, чтобы боты могли работать с этим сервисом')];
  return { id, name, description, cat: connectionCategory(id), status, tile: tileColour(id) };
}

/**
 * The row is present even without mail accounts, with a hint in place of the addresses. Any
 * language other than 'en' gets the Russian texts.
 */
const buildMailboxRow = (language: string, mailboxes: readonly string[]): AppSheetItem => {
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

/**
 * For servers that belong to no listed app. Unlike getServerStatus, this never gives "off": a
 * disabled server is shown as "connect" even if it is signed in.
 */
const buildServerRow = (server: McpServer): AppSheetItem => ({
  id: server.id,
  name: server.name,
  description: translate(server.scope === 'person' ? 'Личный MCP' : 'Общий MCP'),
  cat: 'mcp',
  status: server.enabled ? 'connected' : 'connect',
  icon: Server,
  tile: '#475569',
  degraded67: isProviderDegraded(server.id, server),
  trouble: describeServerTrouble(server),
});

/**
 * Combines apps, mail accounts, catalogue entries and MCP servers in one list without duplicates.
 */
export function buildAppRows(input: AppRowsInput): AppSheetItem[] {
  const { connections, servers, language, mailboxes } = input;
  const rows: AppSheetItem[] = [];
  const listedIds = new Set<string>();
  const isListed = (id: string) => listedIds.has(id.toLowerCase());
  const add = (row: AppSheetItem, server?: McpServer) => {
    // Registers the server's id and name along with the row's id. With a server "gd" named
    // "google-drive", the tile google-drive lists both, and the last loop below then skips that
    // server.
    for (const id of [row.id, server?.id, server?.name]) if (id) listedIds.add(id.toLowerCase());
    rows.push(row);
  };
  const isConnection = (id: string) => connections.some((one) => equalsIgnoreCase(one.id, id));
  const addConnector = (spec: ConnectorSpec) => {
    // Either match is enough, because a server may carry an id of its own and only share the
    // connector's name.
    const server = servers.find(
      (one) => equalsIgnoreCase(one.id, spec.id) || equalsIgnoreCase(one.name, spec.name),
    );
    add(buildConnectorRow(spec, server, language), server);
  };

  for (const { id, name, ru, en, cat, tile } of GOOGLE_APP_TILES) {
    // The connection is handled by the loop over connections below, so a tile here would be a
    // second row for the same service.
    if (isConnection(id)) continue;
    const server = findMcpServerByName(servers, id);
    const description = language === 'en' ? en : ru;
    const status = getServerStatus(server, 'authorize');
    const icon = googleIcons[id];
    const trouble = describeServerTrouble(server);
    add({ id, name, description, cat, status, icon, tile, google64: true, trouble }, server);
  }
  add(buildMailboxRow(language, mailboxes));

  // Connectors that already have a connection are left out here, again to prevent a second row.
  // The others go before the connections, aggregators first.
  const promoted = connectorCatalog.filter(
    ({ id, release }) => release === 'wave3a' && !isConnection(id),
  );
  const isMulti = ({ group }: ConnectorSpec) => group === 'aggregators';
  promoted.filter(isMulti).forEach(addConnector);
  promoted.filter((spec) => !isMulti(spec)).forEach(addConnector);

  for (const connection of connections) {
    // Connections that carry a vendor's connector name get no row of their own.
    if (!isVendorConnectorName(connection.id)) add(buildConnectionRow(connection));
  }
  // Has to run after the steps above, because isListed knows only the rows added so far.
  // Connectors that were promoted or have a connection row are skipped here.
  for (const spec of connectorCatalog) if (!isListed(spec.id)) addConnector(spec);
  // Runs last, when every app has claimed its server, so only servers without an app remain. Both
  // id and name have to be unlisted.
  for (const server of servers) {
    if (!isListed(server.id) && !isListed(server.name)) add(buildServerRow(server), server);
  }
  return rows;
}
