/*
 * Tests how imported connections find their catalogue entry, and how the connections and the team
 * of a package reach its agents. The first test calls the matcher alone, while the second runs the
 * steps from the export text to the finished groups.
 */
import { expect, test } from 'vitest';
import { packageToMigration } from '../../engine/migration/packageToMigration';
import { attachPackageTeamGraph, type TeamGraph } from '../../engine/migration/teamGraph';
import { grokBotExport } from '../testing/grokBotExport';
import {
  applyConnectorMatches,
  attachPackageConnections,
  type CatalogueEntry,
  groupImportedConnections,
  matchConnectorHub,
} from './connectorMatch';
import { readAgentExportText } from './readAgentExportText';

const entry = (id: string, name: string, url: string, isOneClick = false): CatalogueEntry => ({
  id,
  name,
  urls: [url],
  isAggregator: id === 'zapier',
  isOneClick,
});

const catalogue = [
  entry('google-workspace', 'Google Workspace', 'https://g.example/mcp', true),
  entry('slack-mcp', 'Slack', 'https://slack.example/mcp'),
  entry('zapier', 'Zapier', 'https://mcp.zapier.example/'),
  entry('notion', 'Notion', 'https://mcp.notion.example/', true),
];

test.each([
  [{ name: 'Whatever', mcp_url: 'https://mcp.notion.example/v2' }, 'notion'],
  [{ name: 'Google Drive' }, 'google-workspace'],
  [{ name: 'Slack app' }, 'slack-mcp'],
  [{ name: 'My hooks', mcp_url: 'https://actions.zapier.com/x' }, 'zapier'],
  [{ name: 'Notion', mcp_url: 'https://actions.zapier.com/x' }, 'notion'],
  [{ name: 'Own thing' }, 'own-thing'],
  [{ name: '' }, 'connection'],
])('matches the connection %j with the catalogue', (connection, slug) => {
  expect(matchConnectorHub({ source_id: '', ...connection }, catalogue).slug).toBe(slug);
});

test('assigns the connections and the team of a package to its agents', () => {
  const { document } = readAgentExportText(JSON.stringify(grokBotExport));
  const reviewed = packageToMigration(document as Record<string, unknown>, 'grok_bot');
  const source = reviewed.openkova_package_v2?.package as Record<string, unknown>;
  source.team = { delegations: [{ from: 'ada', to: 'grok-bot-2' }] };
  // No agent refers to this connection, so it is expected at the first agent, Ada.
  (source.connections as object[]).push({ key: 'free', label: 'Slack' });
  // Has to run before the matches are applied, because those are set on the connections of the
  // agents.
  attachPackageConnections(reviewed);
  attachPackageTeamGraph(reviewed);
  applyConnectorMatches(reviewed, catalogue);
  const groups = groupImportedConnections(reviewed.agents, catalogue);
  // Neither group connects with one click, so the names decide the order.
  expect(groups.map(({ match, agentNames }) => [match.slug, agentNames])).toEqual([
    ['notes', ['Ada']],
    ['slack-mcp', ['Ada']],
  ]);
  expect((reviewed.team_graph as TeamGraph).delegations).toHaveLength(1);
});
