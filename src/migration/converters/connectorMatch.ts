/*
 * Reads the connections of an imported package, gives them to the agents and finds the catalogue
 * service behind each one. Data flows from attachPackageConnections through applyConnectorMatches,
 * which stores a match on each connection, to groupImportedConnections, which builds the list by
 * service. The first two change the document in place, so the connections have to be attached
 * before matches can be stored. Grouping leaves the agents unchanged and works out missing matches
 * itself.
 */
import { firstTrimmedText, type Json, recordOf, recordsOf } from '../../engine/migration/fields';
import type {
  ImportedConnection,
  MigrationAgent,
  MigrationDocument,
} from '../../engine/migration/migrationDocument';
import { stripUrlSecrets } from '../../engine/migration/redaction';
import { collapseText, cutText, slugify } from '../../engine/migration/text';
import { getPackage, readKeys } from './migrationToPackage';

/** The part of a catalogue entry that is needed to find the service of an imported app. */
export interface CatalogueEntry {
  id: string;
  name: string;
  urls: string[];
  isAggregator: boolean;
  isOneClick: boolean;
}

/**
 * The slug is a catalogue id, except for "manual_mcp", where it is made from the app's own name or
 * id.
 */
export interface ConnectorHubMatch {
  provider: 'native_oauth' | 'connect_hub' | 'treg' | 'zapier' | 'ifttt' | 'manual_mcp';
  slug: string;
  one_click_available: boolean;
}

/** Catalogue ids of services that other assistants call by another name. */
export const CONNECTOR_ALIASES: Record<string, string> = {
  'google-drive': 'google-workspace',
  gmail: 'google-workspace',
  'google-calendar': 'google-workspace',
  'google-docs': 'google-workspace',
  'google-sheets': 'google-workspace',
  google: 'google-workspace',
  slack: 'slack-mcp',
  hubspot: 'hubspot-mcp',
  outlook: 'microsoft-365',
  'microsoft-outlook': 'microsoft-365',
  onedrive: 'microsoft-365',
  teams: 'microsoft-365',
  'microsoft-teams': 'microsoft-365',
  jira: 'atlassian',
  confluence: 'atlassian',
  'github-mcp': 'github',
  'notion-mcp': 'notion',
  'linear-mcp': 'linear',
  'zapier-mcp': 'zapier',
  'ifttt-mcp': 'ifttt',
};

/**
 * Fits a domain and its subdomains: "actions.zapier.com" matches, but "myzapier.com" does not,
 * because the name has to follow a dot or the start.
 */
const AGGREGATOR_HOSTS: [RegExp, string][] = [
  [/(?:^|\.)zapier\.com$/, 'zapier'],
  [/(?:^|\.)ifttt\.com$/, 'ifttt'],
  [/(?:^|\.)treg\.(?:ai|io)$/, 'treg'],
];

/**
 * Returns an empty text for a missing or invalid address, so callers have no error to catch. Port
 * and path are dropped.
 */
export const hostOfUrl = (text = ''): string =>
  URL.canParse(text) ? new URL(text).hostname.toLowerCase() : '';

/**
 * The three ids are checked before the flag, because these services have a provider value of their
 * own even if they are marked as aggregators.
 */
function getProvider({ id, isAggregator }: CatalogueEntry): ConnectorHubMatch['provider'] {
  if (id === 'treg' || id === 'zapier' || id === 'ifttt') return id;
  return isAggregator ? 'connect_hub' : 'native_oauth';
}

function findByName(slug: string, catalogue: CatalogueEntry[]): CatalogueEntry | undefined {
  // An empty slug would otherwise equal the slug of an entry whose name yields none.
  if (!slug) return undefined;
  // Removes one ending for the alias lookup: "slack-app" becomes "slack", which leads to
  // "slack-mcp". The full slug is still compared with the catalogue first, so a direct hit wins
  // over an alias.
  const plain = slug.replace(/-(?:mcp|app|connector|integration)$/, '');
  const alias = CONNECTOR_ALIASES[slug] ?? CONNECTOR_ALIASES[plain];
  return (
    catalogue.find(({ id, name }) => id === slug || slugify(name) === slug) ??
    catalogue.find(({ id }) => id === alias)
  );
}

type ConnectionIdentity = Pick<ImportedConnection, 'mcp_url' | 'name' | 'source_id'>;

/**
 * Finds the catalogue entry for an imported app. Without an entry the app has to be set up
 * manually.
 */
export function matchConnectorHub(
  { mcp_url, name, source_id }: ConnectionIdentity,
  catalogue: CatalogueEntry[],
): ConnectorHubMatch {
  const host = hostOfUrl(mcp_url);
  const aggregator = AGGREGATOR_HOSTS.find(([shape]) => shape.test(host))?.[1];
  // The clues are tried in this order: host, name, source id, and the aggregator domain last, so a
  // Notion app behind a zapier.com address becomes Notion. The check for an empty host matters,
  // since a catalogue address that cannot be parsed has an empty host too.
  const found =
    (host && catalogue.find(({ urls }) => urls.some((url) => hostOfUrl(url) === host))) ||
    findByName(slugify(name), catalogue) ||
    findByName(slugify(source_id), catalogue) ||
    (aggregator && catalogue.find(({ id }) => id === aggregator));
  if (found) {
    return {
      provider: getProvider(found),
      slug: found.id,
      one_click_available: found.isOneClick,
    };
  }
  // An app without a name falls back to its source id. The fixed word keeps the slug from being
  // empty.
  const slug = slugify(name || source_id) || 'connection';
  return { provider: 'manual_mcp', slug, one_click_available: false };
}

/** Keeps existing matches, even if the catalogue has changed since. */
export function applyConnectorMatches(
  document: MigrationDocument,
  catalogue: CatalogueEntry[],
): void {
  for (const connection of document.agents.flatMap(({ connections }) => connections)) {
    // Done for connections that already have a match as well, so a stored match does not keep
    // secrets in the address.
    if (connection.mcp_url) connection.mcp_url = stripUrlSecrets(connection.mcp_url);
    connection.connector_hub_match ??= matchConnectorHub(connection, catalogue);
  }
}

/**
 * The two agent lists run in parallel: the same index means the same agent. The connection is the
 * first one found for the service and represents the group.
 */
export interface ImportedConnectionGroup {
  connection: ImportedConnection;
  agentIds: string[];
  agentNames: string[];
  match: ConnectorHubMatch;
  /**
   * The catalogue entry of the service. Missing if the user has to set up the app manually, or if
   * the catalogue no longer has the entry.
   */
  spec?: CatalogueEntry;
}

/** Groups the apps of all agents by service. Apps that connect with one click come first. */
export function groupImportedConnections(
  agents: readonly Pick<MigrationAgent, 'connections' | 'source_agent_id' | 'name'>[],
  catalogue: CatalogueEntry[],
): ImportedConnectionGroup[] {
  const groups = new Map<string, ImportedConnectionGroup>();
  for (const { connections, source_agent_id, name } of agents) {
    for (const connection of connections) {
      // Connections without a stored match are matched on the fly, and the result is not written
      // back.
      const match =
        (connection.connector_hub_match as ConnectorHubMatch | undefined) ??
        matchConnectorHub(connection, catalogue);
      const isManual = match.provider === 'manual_mcp';
      // Manual apps are told apart by name and host, so two apps named "Notes" on different hosts
      // stay separate. Apps from the catalogue share one group for each slug.
      const key = isManual
        ? `manual:${slugify(connection.name)}:${hostOfUrl(connection.mcp_url)}`
        : `hub:${match.slug}`;
      const spec = isManual ? undefined : catalogue.find(({ id }) => id === match.slug);
      const group = groups.get(key) ?? { connection, agentIds: [], agentNames: [], match, spec };
      groups.set(key, group);
      // An agent with two connections to the same service is listed once.
      if (group.agentIds.includes(source_agent_id)) continue;
      group.agentIds.push(source_agent_id);
      group.agentNames.push(name);
    }
  }
  const getName = ({ spec, connection }: ImportedConnectionGroup) => spec?.name ?? connection.name;
  // If just the other group connects with one click, the difference is 1 and that group goes
  // first. A tie gives 0, and the names decide.
  return [...groups.values()].sort(
    (one, other) =>
      Number(other.match.one_click_available) - Number(one.match.one_click_available) ||
      getName(one).localeCompare(getName(other)),
  );
}

/**
 * Accepts the address and the header names from the nested mcp record or from the connection
 * itself, with the nested values first.
 */
function readPackageConnection(one: Json, index: number): ImportedConnection {
  const mcp = recordOf(one.mcp);
  const address = stripUrlSecrets(
    firstTrimmedText(mcp, 'url') || firstTrimmedText(one, 'url', 'endpoint'),
  );
  const source_id = firstTrimmedText(one, 'key', 'id') || `conn-${index + 1}`;
  // Takes over the names of the headers, at most 20 of them, and not their values.
  const headerNames = Array.isArray(mcp.valueNames) ? mcp.valueNames : one.header_names;
  const headers = (Array.isArray(headerNames) ? headerNames : [])
    .filter(Boolean)
    .map(String)
    .slice(0, 20);
  // Any address makes the kind "mcp", but mcp_url is set for https addresses only. Without an
  // address there is no transport either.
  return {
    source_id,
    name: cutText(collapseText(firstTrimmedText(one, 'label', 'name')), 100) || source_id,
    kind: address ? 'mcp' : 'unknown',
    ...(/^https:\/\//i.test(address) && { mcp_url: address.slice(0, 500) }),
    ...(address && { transport: mcp.transport === 'sse' ? 'sse' : 'http' }),
    ...(headers.length > 0 && { header_names: headers }),
    auth_status: 'requires_reconnect_in_target',
  };
}

/** Adds the connections of the package in the document to its agents. */
export function attachPackageConnections(document: MigrationDocument): void {
  const source = getPackage(document);
  const allConnections = recordsOf(source?.connections).map(readPackageConnection);
  if (!source || allConnections.length === 0) return;
  // If two connections share an id, the later one replaces the earlier one.
  const connectionsById = new Map(
    allConnections.map((connection) => [connection.source_id, connection]),
  );
  const members = new Map(
    recordsOf(source.agents).map((agent) => [
      firstTrimmedText(agent, 'key'),
      readKeys(agent.connections),
    ]),
  );
  const claimed = new Set<string>();
  for (const agent of document.agents) {
    // Agents that already have connections keep them unchanged, so a second call adds no
    // duplicates to them.
    if (agent.connections.length > 0) continue;
    for (const key of members.get(agent.key) ?? members.get(agent.source_agent_id) ?? []) {
      const connection = connectionsById.get(key);
      if (!connection) continue;
      // Each agent gets its own copy, because applyConnectorMatches later changes connections in
      // place.
      agent.connections.push({ ...connection });
      claimed.add(key);
    }
  }
  // Also covers the agents skipped above, whose connections were not claimed in the loop.
  const present = new Set(
    document.agents.flatMap(({ connections }) => connections.map((one) => one.source_id)),
  );
  const rest = [...connectionsById.values()].filter(
    ({ source_id }) => !claimed.has(source_id) && !present.has(source_id),
  );
  // Connections that no agent refers to go to the first agent instead of being lost. Without
  // agents nothing is added.
  document.agents[0]?.connections.push(...rest.map((connection) => ({ ...connection })));
}
