/*
 * Takes a small Grok Bot export through the import in both directions: pasted text becomes a
 * package, the package becomes a migration document, and the edited document becomes a package
 * again. Other tests cover what is worked out on the way, namely connections matched with a
 * catalogue, the team and the pairing of agents with bots. The last two check the ledger that
 * recognizes repeated Claude imports and the speed with a very large package. The expected
 * messages are English although the converter hands mostly Russian texts to translate, so they
 * depend on the language it returns here.
 */
import { expect, test } from 'vitest';
import type { AgentPackage } from '../../engine/migration/agentPackage';
import {
  listLedgerRecords,
  markPassportDiffs,
  parseImportLedger,
  recordInLedger,
} from '../../engine/migration/ledger';
import { packageToMigration } from '../../engine/migration/packageToMigration';
import {
  attachPackageTeamGraph,
  botsForAgents,
  type TeamGraph,
} from '../../engine/migration/teamGraph';
import { expectSinglePass } from '../../engine/testSpeed';
import { writeZip } from '../testing/writeZip';
import { convertClaudeExport } from './claude';
import {
  applyConnectorMatches,
  attachPackageConnections,
  type CatalogueEntry,
  groupImportedConnections,
  matchConnectorHub,
} from './connectorMatch';
import { safeMcpUrl } from './grokBot';
import { migrationToPackage } from './migrationToPackage';
import { EXPORT_TEXT_LIMIT, readAgentExportText } from './readAgentExportText';

/**
 * Several tests rely on the odd entries here: a skill without a body, a routine without a cron
 * time, an app without an address, a Cyrillic name and a bot with a title but no name.
 */
const grokBot = {
  format: 'grok-bot-export',
  version: 1,
  bots: [
    {
      name: 'Ada',
      instructions: 'Be exact.',
      memories: ['Likes tea', { text: 'Has a cat' }],
      skills: [{ name: 'Mail', body: '---\nname: x\n---\nWrite mails.' }, 'Empty'],
      routines: [
        { name: 'Morning', prompt: 'Say hello', cron: '0 9 * * *', tz: 'Europe/Berlin' },
        { name: 'On mail', prompt: 'Answer', trigger: 'event' },
      ],
      apps: [{ name: 'Notes', url: 'https://notes.example/sse?api_key=1&v=2' }],
    },
    { name: 'Ада', apps: ['Mail'], handover: ['Call Tom'] },
    { title: 'nobody' },
  ],
};

// The prose before the fence makes the text as a whole invalid JSON, so this also covers the
// fenced candidate of parseExportJson.
test('converts a Grok Bot export to a package with disabled routines', () => {
  const summary = readAgentExportText(
    `Here it is:\n\`\`\`json\n${JSON.stringify(grokBot)}\n\`\`\``,
  );
  const { package: content } = summary.document as AgentPackage;
  // toMatchObject compares array lengths too, so two entries prove that the bot without a name was
  // dropped. The Cyrillic name yields no usable key, and the bot's position gives grok-bot-2
  // instead.
  expect(content.agents).toMatchObject([
    { key: 'ada', skills: ['mail'], connections: ['notes'] },
    { key: 'grok-bot-2' },
  ]);
  const memory = content.agents[0]?.seed?.memory ?? {};
  expect(memory['MEMORY.md']).toBe(
    '# Notes from Grok Bot\n\n## What I remember\n\n- Likes tea\n- Has a cat\n',
  );
  expect(memory['memory/grok-bot-event-routines.md']).toContain('- Trigger: event');
  const [ada] = packageToMigration({ ...summary.document }, 'grok_bot').agents;
  // The order matters to the rebuild test below, which keeps the first card and switches off the
  // rest. The event routine ends up as a third card because it cannot be scheduled.
  expect(ada?.passport.cards.map(({ body }) => body)).toEqual([
    'Likes tea',
    'Has a cat',
    'On mail; Trigger: event; Answer',
  ]);
  expect(content.routines).toMatchObject([
    {
      key: 'ada-morning',
      schedule: { expression: '0 9 * * *', timeZone: 'Europe/Berlin' },
      enabledAfterInstall: false,
    },
  ]);
  // Only Notes becomes a connection, since Mail has no address. The query with the key is gone
  // from the stored URL.
  expect(content.connections).toMatchObject([
    { mcp: { transport: 'sse', url: 'https://notes.example/sse' } },
  ]);
  // Only the first two warnings are compared, because readAgentExportText may append one about
  // redacted values at the end.
  expect(summary.warnings.slice(0, 2)).toEqual([
    'Ada: event-based or unreadable schedules were saved to memory but not activated.',
    'Ада: connections require setup again; addresses containing secrets were not transferred.',
  ]);
  // The fixture lists two skills and two routines for Ada, but the empty skill and the event
  // routine are not counted.
  expect(summary.agents[0]).toEqual({ name: 'Ada', skills: 1, routines: 1, memories: 2 });
});

// The rows follow the order of the checks: blank text, a list, no JSON at all, an unknown object,
// then a version that is too new. In the last row the name alone fills the limit and the JSON
// around it adds 22 characters, so the length check throws before anything is parsed.
test.each([
  ['', /Choose a file or paste/],
  ['[1]', /not an array/],
  ['Sorry, I cannot do that.', /Could not parse/],
  ['{"a":1}', /does not look like/],
  [JSON.stringify({ ...grokBot, version: 2 }), /newer Grok Bot version/],
  [`{"bots":[{"name":"${'x'.repeat(EXPORT_TEXT_LIMIT)}"}]}`, /over 4 MB/],
])('explains why a text cannot be imported: %.30s', (text, expected) => {
  expect(() => readAgentExportText(text)).toThrow(expected);
});

// No bot field here is typical of Grok, so the text counts as a general package. The prose on both
// sides forces the parser to cut from the first brace to the last.
test('redacts and counts the secrets of a pasted package', () => {
  const text = 'Sure! {"bots":[{"key":"a","name":"Ada","apiToken":"abc"}]} Anything else?';
  const { sourceLabel, warnings, document } = readAgentExportText(text);
  expect(sourceLabel).toBe('Agent package');
  expect(warnings.at(-1)).toContain('Hidden secret values: 1');
  expect(JSON.stringify(document)).not.toContain('abc');
});

// A secret in a query parameter costs only that parameter, so v=2 survives. Plain http, a user
// name in the address or a long token-like path segment rejects the whole address.
test.each([
  ['https://a.example/mcp?token=1&v=2', 'https://a.example/mcp?v=2'],
  ['http://a.example/mcp', null],
  ['https://emma@a.example/mcp', null],
  ['https://a.example/abcdefgh12345678abcdefgh12345678/mcp', null],
  ['no address', null],
])('removes secrets from the MCP address %s, or drops it', (text, expected) => {
  expect(safeMcpUrl(text)).toBe(expected);
});

// Edits made during the review must survive the way back, and keys must stay the same so that
// routines still point to their agent.
test('keeps agents, routines and connections when a reviewed package is rebuilt', () => {
  const { document } = readAgentExportText(JSON.stringify(grokBot));
  const reviewed = packageToMigration(
    document as Record<string, unknown>,
    'grok_bot',
    undefined,
    5,
  );
  // Ada has three cards, so two ids land in this set. The two saved cards are then her first one
  // and the single handover card of the other bot.
  const off = new Set(reviewed.agents[0]?.passport.cards.slice(1).map(({ id }) => id));
  const { saved, skipped, document: again } = migrationToPackage(reviewed, off);
  expect([saved, skipped]).toEqual([2, off.size]);
  // The id takes eight characters of the migration id, starting after its four-character mig_
  // prefix.
  expect(again.package).toMatchObject({
    id: `grok-bot-${reviewed.migration_id.slice(4, 12)}`,
    agents: [{ key: 'ada', skills: ['mail'], connections: ['notes'] }, { key: 'grok-bot-2' }],
    routines: [{ agent: 'ada', schedule: { expression: '0 9 * * *' } }],
    connections: [{ key: 'notes' }],
  });
  // The passport file is inserted before MEMORY.md, so it is the first key. MEMORY.md must name
  // this path and count just the one card that was kept.
  const [path] = Object.keys(again.package.agents[0]?.seed?.memory ?? {});
  expect(path).toBe('memory/migration-passport-grok-bot-ada.md');
  expect(again.package.agents[0]?.seed?.memory['MEMORY.md']).toContain(`${path} (1 notes)`);
});

const entry = (id: string, name: string, url: string, isOneClick = false): CatalogueEntry => ({
  id,
  name,
  urls: [url],
  isAggregator: id === 'zapier',
  isOneClick,
});
/**
 * Some ids differ from the slug of the name, such as slack-mcp for Slack, so a test can tell a
 * catalogue match from a slug made out of the connection's own name.
 */
const catalogue = [
  entry('google-workspace', 'Google Workspace', 'https://g.example/mcp', true),
  entry('slack-mcp', 'Slack', 'https://slack.example/mcp'),
  entry('zapier', 'Zapier', 'https://mcp.zapier.example/'),
  entry('notion', 'Notion', 'https://mcp.notion.example/', true),
];

// A known host beats an unknown name, as in the first row. For an aggregator it is the other way
// round: a Notion connection that runs through Zapier stays notion, and zapier is chosen only when
// the name matches nothing. Without a match the slug comes from the name, or is "connection" when
// that is empty.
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

// The package inside the document is edited first, because both attach functions read it from
// there. Matches are applied after the connections are attached, and grouping comes last.
test('assigns the connections and the team of a package to its agents', () => {
  const { document } = readAgentExportText(JSON.stringify(grokBot));
  const reviewed = packageToMigration(document as Record<string, unknown>, 'grok_bot');
  const source = reviewed.openkova_package_v2?.package as Record<string, unknown>;
  source.team = { delegations: [{ from: 'ada', to: 'grok-bot-2' }] };
  // No agent lists this connection, yet it must not get lost: the groups below show it with the
  // first agent, Ada.
  (source.connections as object[]).push({ key: 'free', label: 'Slack' });
  attachPackageConnections(reviewed);
  attachPackageTeamGraph(reviewed);
  applyConnectorMatches(reviewed, catalogue);
  const groups = groupImportedConnections(reviewed.agents, catalogue);
  expect(groups.map(({ match, agentNames }) => [match.slug, agentNames])).toEqual([
    ['notes', ['Ada']],
    ['slack-mcp', ['Ada']],
  ]);
  expect((reviewed.team_graph as TeamGraph).delegations).toHaveLength(1);
});

// Agent A has no namesake and is absent from the result. The two agents called B take x and y in
// order, where a plain lookup by name would give both of them x.
test('matches agents with bots without using a bot twice', () => {
  const agents = ['A', 'B', 'B'].map((name, at) => ({ source_agent_id: `${at}`, name }));
  const bots = [
    { id: 'x', name: 'B' },
    { id: 'y', name: 'B' },
  ];
  expect([...botsForAgents(agents, bots)].map(([id, bot]) => [id, bot.id])).toEqual([
    ['1', 'x'],
    ['2', 'y'],
  ]);
});

test('recognizes messages and notes that were imported before', async () => {
  // The text goes into both the message with an id and the memory, so changing it changes both.
  // The second message has no id and keeps its text, which makes it the unchanged one in the
  // counts below.
  const chat = (text: string) =>
    convertClaudeExport(
      writeZip([
        {
          name: 'conversations.json',
          content: JSON.stringify([
            { uuid: 'c', chat_messages: [{ uuid: 'm', sender: 'human', text }, { text: 'old' }] },
          ]),
        },
        { name: 'memories.json', content: JSON.stringify({ memory: `Tea. ${text}` }) },
      ]),
      5000,
    );
  // A ledger without records is a valid start. recordInLedger changes this object in place, so the
  // steps below depend on their order.
  const ledger = parseImportLedger('{"v":2}');
  const record = async (text: string) => recordInLedger(ledger, await chat(text), { now: 7 });
  expect(await record('One')).toMatchObject({ added: 2, total_in_archive: 2 });
  // Marking only compares: the ledger still holds "One" afterwards, which the later unchanged
  // count of 2 confirms. A changed card stays enabled and carries the old body for comparison.
  const [before] = markPassportDiffs(await chat('Two'), ledger).agents;
  expect(before?.passport.cards[0]).toMatchObject({
    diff_state: 'updated',
    existing_body: 'Tea. One',
    enabled: true,
  });
  // The engine also knows what other devices have imported.
  const reviewed = await chat('Two');
  const [card] = reviewed.agents[0]?.passport.cards ?? [];
  // Stands for a verdict that the engine has already given. The local ledger alone would say
  // "updated" here, and it must not override that verdict.
  Object.assign(card ?? {}, { diff_state: 'unchanged', enabled: false });
  const [kept] = markPassportDiffs(reviewed, ledger).agents;
  expect(kept?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  // Windows line endings and a trailing line break do not count as a change.
  expect(await record('One\r\n')).toMatchObject({ unchanged: 2, added: 0 });
  // The message with the known id is replaced, not added, so the total stays at 2.
  expect(await record('Two')).toMatchObject({ updated: 1, unchanged: 1, total_in_archive: 2 });
  // Writing the ledger out and parsing it again must keep enough to recognize the card. Being
  // unchanged, it is now switched off.
  const [after] = markPassportDiffs(
    await chat('Two'),
    parseImportLedger(JSON.stringify(ledger)),
  ).agents;
  expect(after?.passport.cards[0]).toMatchObject({ diff_state: 'unchanged', enabled: false });
  expect(listLedgerRecords(ledger)).toMatchObject([
    { record_id: 'claude_duet:claude-main', messages_in_archive: 2, last_synced_at: 7 },
  ]);
});

// Searching a list for each agent would take up to 40,000 × 40,000, or 1.6 billion, comparisons,
// so lookups by name have to be indexed.
test('reads thousands of agents, routines and skills quickly', async () => {
  const names = Array.from({ length: 40_000 }, (_, index) => `n${index}`);
  const whole = {
    agents: names.map((name) => ({ name, skills: [name] })),
    routines: names.map((agent) => ({ agent, name: 'Daily', prompt: `Ask ${agent}` })),
    skills: names.map((name) => ({ name, instructions: `Do ${name}` })),
  };
  await expectSinglePass(() => {
    // The last agent is the worst case for a search from the start, and its skill and routine
    // prove that the links are still right.
    const last = packageToMigration(whole, 'grok_bot').agents.at(-1);
    expect(last).toMatchObject({
      skills: [{ instructions: 'Do n39999' }],
      routines: [{ prompt: 'Ask n39999' }],
    });
  });
});
