/*
 * Converts small Claude exports, zipped in memory, and checks the agents, skills, chats, memory
 * cards and coverage that come out. The `claude` fixture serves the project tests, while the tests
 * for long documents and tool output build their own archives. The expected names and counts pin
 * down how the converter splits, renames and refuses input.
 */
import { expect, test } from 'vitest';
import type { MigrationAgent, MigrationDocument } from '../../engine/migration/migrationDocument';
import { createZip } from '../testing/writeZip';
import { convertClaudeExport } from './claude';

const NOW = 1_800_000_000_000;

const getAgent = ({ agents }: MigrationDocument, id: string) =>
  agents.find(({ source_agent_id }) => source_agent_id === id) as MigrationAgent;

/**
 * Flattens each chat to a row of its title and message texts, so an agent's whole archive compares
 * in one assertion.
 */
const getChats = (agent: MigrationAgent) =>
  agent.archive_threads.map(({ title, messages }) => [title, ...messages.map(({ text }) => text)]);

const createClaudeMessage = (uuid: string, sender: string, text: string, more: object = {}) => ({
  uuid,
  sender,
  text,
  created_at: '2026-03-01T10:00:00Z',
  ...more,
});

/**
 * The odd entries drive the expectations below: a second project named `Research`, a name without
 * Latin letters, a chat whose project does not exist, key files among the documents and uploads,
 * and a password in a message. The files sit in an `export/` folder, so entries must be found
 * below the top level.
 */
const claude = {
  'export/users.json': [{ uuid: 'u1' }],
  'export/projects.json': [
    {
      uuid: 'p1',
      name: 'Research',
      description: 'Whales',
      prompt_template: ' Be exact. ',
      docs: [
        { filename: 'Style guide.md', content: 'Short words.' },
        { filename: '.env', content: 'KEY=1' },
      ],
    },
    { uuid: 'p2', name: 'Research' },
    { uuid: 'p3', name: 'Киты' },
  ],
  'export/memories.json': [
    { conversations_memory: '- Likes tea\n- Has a cat', project_memories: { p1: 'Blue whales' } },
  ],
  'export/conversations.json': [
    {
      uuid: 'c1',
      name: 'Whales',
      project_uuid: 'p1',
      chat_messages: [
        createClaudeMessage(
          'm1',
          'human',
          `Remember that I prefer short answers. password: hunter22`,
        ),
        createClaudeMessage('m2', 'assistant', '', {
          content: [{ text: 'Noted.' }, { text: 'Anything else?' }],
        }),
        createClaudeMessage('m3', 'human', ' ', {
          attachments: [{ file_name: 'a.txt', extracted_content: 'x' }, { file_name: 'b.png' }],
          files: [{ file_name: 'server.pem' }],
        }),
      ],
    },
    {
      uuid: 'c2',
      name: '',
      project_uuid: 'gone',
      chat_messages: [createClaudeMessage('m4', 'human', 'Hi')],
    },
  ],
};

test('Claude: splits long documents into several skills, and leaves out no memory', async () => {
  // The first text is 46,000 characters in lines of 23. The second is one line, a single character
  // over 20,000, so it has no line break to cut at.
  const [long, line] = ['Each whale has a name.\n'.repeat(2000), 'x'.repeat(20_001)];
  const docs = Array.from({ length: 45 }, (_, at) => ({
    filename: `${at}.md`,
    content: `Doc ${at}`,
  }));
  const notes = Array.from({ length: 260 }, (_, at) => `- Note ${at}`).join('\n');
  const document = await convertClaudeExport(
    createZip({
      'projects.json': [
        {
          uuid: 'p1',
          name: 'Whales',
          docs: [
            { filename: 'long.md', content: long },
            { filename: 'line.md', content: line },
            ...docs,
          ],
        },
      ],
      'memories.json': [{ conversations_memory: notes }],
    }),
    NOW,
  );
  const { skills } = getAgent(document, 'p1');
  const textOf = (start: string) =>
    skills.filter(({ name }) => name.startsWith(start)).map(({ instructions }) => instructions);
  // The parts join without a separator, so the split must keep the line breaks at its cuts.
  expect(textOf('claude-whales-long').join('')).toBe(long.trim());
  expect(textOf('claude-whales-line').map(({ length }) => length)).toEqual([20_000, 1]);
  expect(new Set(skills.map(({ name }) => name)).size).toBe(skills.length);
  // One skill for each short document, three for the long one (46,000 characters at up to 20,000
  // each) and two for the single line.
  expect(skills.length).toBe(45 + 3 + 2);
  expect(document.coverage.categories.memory).toEqual({ status: 'complete', imported_count: 260 });
});

test('Claude: imports artifacts and commands of the assistant as attachments', async () => {
  const notice = '```\nThis block is not supported on your current device yet.\n```';
  const use = (name: string, input: object) => ({ type: 'tool_use', name, input });
  // An artifact gives its title and content, a command its tool name and the command line. The
  // search must give no attachment: `toMatchObject` compares array lengths, so a third entry would
  // fail.
  const content = [
    { type: 'text', text: 'Here it is.' },
    use('artifacts', { command: 'create', title: 'Tides', content: '<h1>High at six</h1>' }),
    use('bash_tool', { command: 'ls' }),
    use('web_search', { query: 'tides' }),
  ];
  const chat_messages = [
    createClaudeMessage('m', 'assistant', `Here it is.\n\n${notice}`, { content }),
  ];
  const document = await convertClaudeExport(
    createZip({ 'conversations.json': [{ uuid: 'c', chat_messages }] }),
    NOW,
  );
  const [message] = document.agents[0]?.archive_threads[0]?.messages ?? [];
  // The notice block is removed from the text; `trim` allows for blank lines left in its place.
  expect(message?.text.trim()).toBe('Here it is.');
  expect(message?.attachments).toMatchObject([
    { name: 'Tides', text: '<h1>High at six</h1>', status: 'imported' },
    { name: 'bash_tool', text: 'ls' },
  ]);
  expect(document.coverage.categories.attachments.status).toBe('complete');
});

test('Claude: converts a project to an agent with its documents and chats, but no key files', async () => {
  const document = await convertClaudeExport(createZip(claude), NOW);
  const research = getAgent(document, 'p1');
  // The second `Research` gets a number to keep the keys distinct, and the Cyrillic name falls
  // back to `claude-project`.
  expect(document.agents.map(({ key }) => key)).toEqual([
    'claude',
    'claude-research',
    'claude-research-2',
    'claude-project',
  ]);
  expect(research).toMatchObject({ soul: 'Be exact.', description: 'Whales' });
  expect(research.skills).toEqual([
    {
      name: 'claude-research-style-guide',
      description: 'Style guide.md',
      file_name: 'Style guide.md',
      instructions: 'Short words.',
    },
  ]);
  expect(getChats(research)).toEqual([
    [
      'Whales',
      'Remember that I prefer short answers. password: [REDACTED_SECRET:password]',
      'Noted.\n\nAnything else?',
      '',
    ],
  ]);
  // The project `gone` is not in the export, so its chat goes to the main agent, and its empty
  // name becomes `Untitled chat`.
  expect(getChats(getAgent(document, 'claude-main'))).toEqual([['Untitled chat', 'Hi']]);
  expect(research.passport.cards.map(({ confidence, title }) => `${confidence}: ${title}`)).toEqual(
    ['explicit: Blue whales', 'explicit: Research', 'extracted: I prefer short answers.'],
  );
  const { categories, missing_reasons } = document.coverage;
  // Three files are reported, but just `a.txt` came with its extracted text.
  expect(categories.attachments).toMatchObject({
    status: 'partial',
    imported_count: 1,
    source_reported_count: 3,
  });
  expect(missing_reasons.map(({ category }) => category)).toEqual([
    'attachments',
    'attachments',
    'routines',
    'connections',
    'teams',
  ]);
  expect(document.redaction_report.total_redacted).toBe(1);
  // A second run with a later clock must give the same id, so the id cannot depend on the time.
  const again = await convertClaudeExport(createZip(claude), NOW + 1000);
  expect(again.migration_id).toBe(document.migration_id);
});

test('Claude: creates no main agent when all chats belong to projects', async () => {
  const { 'export/projects.json': projects, 'export/users.json': users } = claude;
  const document = await convertClaudeExport(createZip({ 'projects.json': projects, users }), NOW);
  // This archive holds no chats and no memories, so the three projects are the only agents.
  expect(document.agents).toHaveLength(3);
  // An empty memories.json is enough to be recognized as an export, and one agent is still
  // created.
  expect((await convertClaudeExport(createZip({ 'memories.json': [] }), NOW)).agents).toHaveLength(
    1,
  );
  await expect(convertClaudeExport(createZip({ 'x.json': [] }), NOW)).rejects.toThrow(
    /No Claude chats/,
  );
});
