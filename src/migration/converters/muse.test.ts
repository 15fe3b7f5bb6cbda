/*
 * Runs the Muse conversion on small zip files built in memory and checks where chats, log entries,
 * connections and team links end up. The cases cover agents with equal names, ids given as
 * numbers, and chats whose agent is not in the export.
 */
import { expect, test } from 'vitest';
import type { MigrationAgent } from '../../engine/migration/migrationDocument';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { createZip } from '../testing/writeZip';
import { convertMuseExport } from './muse';

const NOW = 1_800_000_000_000;

/**
 * Flattens a thread to its title followed by its message texts, so one comparison covers both.
 */
const getChats = (agent: MigrationAgent) =>
  agent.archive_threads.map(({ title, messages }) => [title, ...messages.map(({ text }) => text)]);

/**
 * Combines several edge cases: two agents with the same name, a chat without an agent id, a
 * damaged log line, an http address with a key, and a teammate who is not in the export.
 */
const muse = {
  'agents.json': [
    { id: 'a', name: 'Assistant', connections: ['mail'], delegates_to: [{ id: 'z', name: 'Zoe' }] },
    { id: 'b', name: 'Assistant', instructions: 'Be kind.' },
  ],
  'chats/1.json': { id: 'c1', agent_id: 'b', messages: [{ id: 1, role: 'user', text: 'Hello b' }] },
  'chats/2.json': [{ id: 'c2', messages: [{ id: 2, role: 'agent', text: 'Hello' }] }],
  'log/day.jsonl': '{"text":"Opened the mail","at":9}\nbroken\n',
  'connections.json': [
    { id: 'mail', name: 'Mail', url: 'http://mail.example/mcp?key=1', headers: { 'X-Key': 'abc' } },
    { id: 'news', name: 'News', kind: 'aggregator' },
  ],
  'team.json': { rooms: [{ name: 'Office', members: ['a', 'z'] }] },
};

test('Muse: imports agents with their chats, logs, connections and teammates', async () => {
  const document = await convertMuseExport(createZip(muse), NOW);
  const [a, b] = document.agents as [MigrationAgent, MigrationAgent];
  expect(document.agents.map(({ key }) => key)).toEqual(['muse-assistant', 'muse-assistant-2']);
  // Neither the second chat nor the log entry names an agent, so both belong to the first one.
  expect(getChats(a)).toEqual([
    ['Untitled chat', 'Hello'],
    ['Action log', 'Opened the mail'],
  ]);
  expect(getChats(b)).toEqual([['Untitled chat', 'Hello b']]);
  expect(a.connections).toMatchObject([
    { source_id: 'mail', kind: 'mcp', transport: 'http', header_names: ['X-Key'] },
    { source_id: 'news', kind: 'aggregator' },
  ]);
  // The address is not https, so it is left out, although the connection still counts as MCP.
  expect(a.connections[0]).not.toHaveProperty('mcp_url');
  const team = document.team_graph as TeamGraph;
  // The delegation and the room both point to the missing id z, yet only one unresolved link is
  // expected.
  expect(team.unresolved_links.map(({ note }) => note)).toEqual(['Zoe · Office']);
  // Two chat messages are counted; the log entry is not part of this number.
  expect(document.coverage.categories.history).toMatchObject({ imported_count: 2 });
  // The two imported links are the room and the delegation. The missing teammate makes the status
  // partial.
  expect(document.coverage.categories.teams).toMatchObject({
    status: 'partial',
    imported_count: 2,
  });
});

// The ids are numbers in the files but texts in the document, so matching must work across both
// forms. This includes members given as records or as bare ids.
test('Muse: keeps the team and the connections if the ids are numbers', async () => {
  const document = await convertMuseExport(
    createZip({
      'agents.json': [
        { id: 1, name: 'Ada', connections: [7], delegates_to: [{ id: 2 }] },
        { id: 2, name: 'Bob', delegates_to: [3] },
      ],
      'connections.json': [
        { id: 6, name: 'News' },
        { id: 7, name: 'Mail' },
      ],
      'team.json': {
        directory: [{ id: 3, name: 'Zoe' }],
        rooms: [{ id: 9, name: 'Office', members: [{ id: 1 }, 2], default_responder: 2 }],
        delegations: [{ from: 2, to: 1, reason: 'Letters' }],
      },
    }),
    NOW,
  );
  const { rooms, delegations, unresolved_links } = document.team_graph as TeamGraph;
  expect(rooms).toEqual([
    {
      source_id: '9',
      name: 'Office',
      member_source_agent_ids: ['1', '2'],
      default_responder_source_id: '2',
    },
  ]);
  // The delegation from the team file comes first, followed by those listed on the agents.
  expect(delegations.map((one) => [one.from_source_agent_id, one.to_source_agent_id])).toEqual([
    ['2', '1'],
    ['1', '2'],
    ['2', '3'],
  ]);
  expect(unresolved_links.map(({ note }) => note)).toEqual(['Zoe']);
  // No agent uses connection 6, so the first agent receives it together with its own connection 7.
  expect(document.agents.map((one) => one.connections.map(({ name }) => name))).toEqual([
    ['News', 'Mail'],
    [],
  ]);
});

test('Muse: puts the chats of missing agents into a separate agent', async () => {
  const chat = (id: string) => ({ id, agent_id: 'x', messages: [{ text: 'Hi' }] });
  const { 'agents.json': agents } = muse;
  const some = await convertMuseExport(
    createZip({ 'agents.json': agents, 'chats.json': [chat('1')] }),
  );
  // The fallback agent comes after the exported ones and appears only because it received a chat.
  expect(some.agents.map((one) => one.source_agent_id)).toEqual(['a', 'b', 'muse-main']);
  // Without an agent list, the fallback is the only agent.
  const none = await convertMuseExport(createZip({ 'chats.json': [chat('1')] }));
  expect(none.agents.map((one) => one.source_agent_id)).toEqual(['muse-main']);
});
