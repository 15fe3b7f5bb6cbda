/*
 * Feeds small export archives to the converters of four chat services and checks the migration
 * documents that come back. The archives are described as plain objects that map file names to
 * contents and are packed just before the conversion. Agents are then picked by their source id,
 * and their threads are flattened to titles and texts for comparison. The large Claude and Muse
 * fixtures serve two tests each, so a change to one of them affects the expectations of both.
 */
import { expect, test } from 'vitest';
import type { MigrationAgent, MigrationDocument } from '../../engine/migration/migrationDocument';
import type { TeamGraph } from '../../engine/migration/teamGraph';
import { writeZip } from '../testing/writeZip';
import { chatGptMessageParts, convertChatGptExport } from './chatgpt';
import { convertClaudeExport } from './claude';
import { convertGrokExport } from './grok';
import { convertMuseExport } from './muse';

const NOW = 1_800_000_000_000;
/**
 * Strings are written as they are, so that a file can hold JSON lines or broken content. Other
 * values are serialized, which also keeps the shared fixtures unchanged.
 */
const createZip = (files: Record<string, unknown>) =>
  writeZip(
    Object.entries(files).map(([name, content]) => ({
      name,
      content: typeof content === 'string' ? content : JSON.stringify(content),
    })),
  );
/**
 * An unknown id gives undefined in spite of the cast, and the test then fails where the agent is
 * first used.
 */
const getAgent = ({ agents }: MigrationDocument, id: string) =>
  agents.find(({ source_agent_id }) => source_agent_id === id) as MigrationAgent;
const getChats = (agent: MigrationAgent) =>
  agent.archive_threads.map(({ title, messages }) => [title, ...messages.map(({ text }) => text)]);

/**
 * The extra fields are spread last, so they can also replace the defaults.
 */
const createClaudeMessage = (uuid: string, sender: string, text: string, more: object = {}) => ({
  uuid,
  sender,
  text,
  created_at: '2026-03-01T10:00:00Z',
  ...more,
});

/**
 * Two projects share a name and a third has a name without Latin letters, which puts the generated
 * keys to the test. The second chat has no title and names a project that does not exist. The
 * documents and attachments include names that are refused as key files.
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

test('Claude: splits long documents into several skills, and reports notes over the limit', async () => {
  // The first text has 2000 lines of 23 characters, 46,000 in all, and becomes three skills. The
  // second has no line break to split at and is one character over the limit of 20,000, so it
  // becomes two.
  const [long, line] = ['Each whale has a name.\n'.repeat(2000), 'x'.repeat(20_001)];
  const docs = Array.from({ length: 45 }, (_, at) => ({
    filename: `${at}.md`,
    content: `Doc ${at}`,
  }));
  // The memory is one text with a note on each line. Of the 260 notes 200 are imported, and the
  // other 60 appear in the coverage note.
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
  // Joining the parts without a separator restores the trimmed document, so splitting neither
  // drops nor adds a character.
  expect(textOf('claude-whales-long').join('')).toBe(long.trim());
  expect(textOf('claude-whales-line').map(({ length }) => length)).toEqual([20_000, 1]);
  expect(new Set(skills.map(({ name }) => name)).size).toBe(skills.length);
  expect(skills.length).toBe(45 + 3 + 2);
  expect(document.coverage.categories.memory).toMatchObject({
    status: 'partial',
    imported_count: 200,
    source_reported_count: 260,
    note: '60 more did not fit. They are still in the export file.',
  });
});

test('Claude: imports artifacts and commands of the assistant as attachments', async () => {
  // The export writes this block into the plain text where the assistant used a tool. It must not
  // end up in the imported message.
  const notice = '```\nThis block is not supported on your current device yet.\n```';
  const use = (name: string, input: object) => ({ type: 'tool_use', name, input });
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
  expect(message?.text.trim()).toBe('Here it is.');
  // An artifact is named by its title, a command by its tool. The web search leaves no attachment.
  expect(message?.attachments).toMatchObject([
    { name: 'Tides', text: '<h1>High at six</h1>', status: 'imported' },
    { name: 'bash_tool', text: 'ls' },
  ]);
  expect(document.coverage.categories.attachments.status).toBe('complete');
});

test('Claude: converts a project to an agent with its documents and chats, but no key files', async () => {
  const document = await convertClaudeExport(createZip(claude), NOW);
  const research = getAgent(document, 'p1');
  // The main agent comes first. The second "Research" gets a number to keep the keys unique, and
  // the Cyrillic name falls back to "project".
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
      instructions: 'Short words.',
    },
  ]);
  // The password is replaced inside the message. The second message has an empty `text`, so its
  // content parts are joined with a blank line. The third has only a space as text, but stays
  // because it has attachments.
  expect(getChats(research)).toEqual([
    [
      'Whales',
      'Remember that I prefer short answers. password: [REDACTED_SECRET:password]',
      'Noted.\n\nAnything else?',
      '',
    ],
  ]);
  // A chat whose project is unknown goes to the main agent and is not lost.
  expect(getChats(getAgent(document, 'claude-main'))).toEqual([['Untitled chat', 'Hi']]);
  // The project's own memory and description are explicit cards, while the wish in the chat is an
  // extracted one. The general notes about tea and the cat do not appear here.
  expect(research.passport.cards.map(({ confidence, title }) => `${confidence}: ${title}`)).toEqual(
    ['explicit: Blue whales', 'explicit: Research', 'extracted: I prefer short answers.'],
  );
  const { categories, missing_reasons } = document.coverage;
  // Of the three files only `a.txt` comes with its text: `b.png` has none, and `server.pem` is
  // refused by its name.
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
  // Only the password in the chat counts. The key files are left out whole and do not raise this
  // number.
  expect(document.redaction_report.total_redacted).toBe(1);
  // The id is derived from the account, the platform and the exported ids, but not from the time,
  // so that a second import is recognized.
  const again = await convertClaudeExport(createZip(claude), NOW + 1000);
  expect(again.migration_id).toBe(document.migration_id);
});

test('Claude: creates no main agent when all chats belong to projects', async () => {
  const { 'export/projects.json': projects, 'export/users.json': users } = claude;
  const document = await convertClaudeExport(createZip({ 'projects.json': projects, users }), NOW);
  expect(document.agents).toHaveLength(3);
  // An empty but recognized file is enough for a document, which then has one agent. An archive
  // without such a file is rejected.
  expect((await convertClaudeExport(createZip({ 'memories.json': [] }), NOW)).agents).toHaveLength(
    1,
  );
  await expect(convertClaudeExport(createZip({ 'x.json': [] }), NOW)).rejects.toThrow(
    /No Claude chats/,
  );
});

/**
 * The message id differs from the node id, so the expectations show which of the two is used:
 * parents appear as `m-q`, not `q`.
 */
const createChatGptNode = (id: string, parent: string, children: string[], message?: object) => ({
  [id]: { id, parent, children, message: message && { id: `m-${id}`, ...message } },
});
const createChatGptMessage = (
  role: string,
  text: string,
  create_time: number,
  more: object = {},
) => ({
  author: { role },
  create_time,
  content: { parts: [text] },
  ...more,
});
/**
 * Marks a message that the chat did not show to the user.
 */
const hidden = { metadata: { is_visually_hidden_from_conversation: true } };

test('ChatGPT: imports every branch and marks the one that was shown as the main branch', async () => {
  // The question leads to a hidden system message, and that to two answers. `current_node` makes
  // `a2` the main branch, so `a1` becomes `alt-1`. The hidden message is left out, and both
  // answers get the question as their parent. Times are in seconds here and in milliseconds in the
  // document: 100 becomes 100,000.
  const mapping = {
    ...createChatGptNode('root', '', ['q']),
    ...createChatGptNode('q', 'root', ['h'], createChatGptMessage('user', 'Which whale?', 100)),
    ...createChatGptNode(
      'h',
      'q',
      ['a1', 'a2'],
      createChatGptMessage('system', 'secret plan', 101, hidden),
    ),
    ...createChatGptNode('a1', 'h', [], createChatGptMessage('assistant', 'The grey one', 102)),
    ...createChatGptNode('a2', 'h', [], {
      ...createChatGptMessage('assistant', '', 103),
      content: { parts: ['The blue one', { asset_pointer: 'file://x/whale.png', size_bytes: 7 }] },
      metadata: { attachments: [{ name: 'id_rsa' }] },
    }),
  };
  // The entry that is not an object is skipped without failing the import.
  const chats = [{ conversation_id: 'c', title: 'Whales', current_node: 'a2', mapping }, 'broken'];
  const document = await convertChatGptExport(
    createZip({ 'conversations.json': chats, 'user.json': { id: 'u1' } }),
    NOW,
  );
  const [thread] = getAgent(document, 'chatgpt-main').archive_threads;
  expect(
    thread?.messages.map((one) => [one.text, one.branch_id, one.parent_source_id, one.at]),
  ).toEqual([
    ['Which whale?', 'main', null, 100_000],
    ['The grey one', 'alt-1', 'm-q', 102_000],
    ['The blue one', 'main', 'm-q', 103_000],
  ]);
  // The picture takes its name from the end of its pointer. The attachment without an id gets one
  // built from its node's id, and is listed although its name is refused.
  expect(thread?.messages[2]?.attachments).toEqual([
    { source_id: 'file://x/whale.png', name: 'whale.png', size_bytes: 7, status: 'metadata_only' },
    { source_id: 'a2:1', name: 'id_rsa', status: 'redacted_refused' },
  ]);
  expect(document.source.exporter_version).toBe('chatgpt-export;branches=2');
  await expect(
    convertChatGptExport(createZip({ 'conversations.json': [{ id: 1 }] }), NOW),
  ).rejects.toThrow(/No ChatGPT chats/);
});

test('ChatGPT: formats code that the assistant ran as a code block', () => {
  const ran = { content_type: 'code', language: 'python', text: '# Count\nprint(1)' };
  // The comment stays inside the code block, where its "#" does not make a heading. An unknown
  // language is labelled as text.
  expect(chatGptMessageParts(ran).text).toBe('```python\n# Count\nprint(1)\n```');
  expect(chatGptMessageParts({ ...ran, language: 'unknown' }).text).toMatch(/^```text\n/);
});

test('ChatGPT: reads a chat with a circular message tree without hanging', async () => {
  // The two nodes are each other's parent and child, so the way up never reaches a root. The
  // conversion must still end, and the chat yields no thread.
  const mapping = {
    ...createChatGptNode('a', 'b', ['b'], createChatGptMessage('user', 'A', 1)),
    ...createChatGptNode('b', 'a', ['a']),
  };
  const chats = [{ id: 'c', current_node: 'a', mapping }];
  const document = await convertChatGptExport(createZip({ 'conversations.json': chats }), NOW);
  expect(getAgent(document, 'chatgpt-main').archive_threads).toEqual([]);
});

test('Grok: reads every chat format and skips duplicate replies', async () => {
  const reply = { _id: 'r1', message: 'Hi', sender: 'human', create_time: 5 };
  const picture = { id: 'r2', sender: 'grok', generated_image_urls: ['https://x.example/cat.png'] };
  // The first chat contains the same reply twice, once wrapped in `response` and once bare, and
  // keeps one. The second chat reuses that id and still keeps its message, so duplicates are
  // recognized only within a chat. The picture has no text, but its image makes it a message.
  const chats = [
    { conversation: { id: 'a', title: 'Cats' }, responses: [{ response: reply }, reply, picture] },
    { id: 'b', messages: [{ ...reply, sender: 'system' }] },
  ];
  // The chats may be the top-level list or stand under `chats`; both must give the same threads.
  for (const content of [chats, { chats }]) {
    const document = await convertGrokExport(
      createZip({ 'x/Prod-Grok-Backend.json': content }),
      NOW,
    );
    const threads = getAgent(document, 'grok-main').archive_threads;
    expect(threads.map(({ messages }) => messages.map(({ role }) => role))).toEqual([
      ['user', 'assistant'],
      ['system_event'],
    ]);
    expect(threads[0]?.messages[1]?.attachments).toEqual([
      { source_id: 'r2:0', name: 'cat.png', status: 'metadata_only' },
    ]);
  }
});

/**
 * The first agent delegates to a teammate who was not exported and who is also a room member. One
 * chat names no agent, one connection belongs to no agent, and the log has a broken line.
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
  // The chat without an agent goes to the first agent, as does the log, whose broken line is
  // skipped.
  expect(getChats(a)).toEqual([
    ['Untitled chat', 'Hello'],
    ['Action log', 'Opened the mail'],
  ]);
  expect(getChats(b)).toEqual([['Untitled chat', 'Hello b']]);
  // Only the names of the headers are kept, not their values. The connection that no agent lists
  // also goes to the first agent.
  expect(a.connections).toMatchObject([
    { source_id: 'mail', kind: 'mcp', transport: 'http', header_names: ['X-Key'] },
    { source_id: 'news', kind: 'aggregator' },
  ]);
  expect(a.connections[0]).not.toHaveProperty('mcp_url');
  const team = document.team_graph as TeamGraph;
  // The absent teammate is linked twice, by the delegation and by the room, but gives one entry
  // that names both.
  expect(team.unresolved_links.map(({ note }) => note)).toEqual(['Zoe · Office']);
  // The action log becomes a thread of its own, but is not counted as history: the number is 2,
  // not 3.
  expect(document.coverage.categories.history).toMatchObject({ imported_count: 2 });
  expect(document.coverage.categories.teams).toMatchObject({
    status: 'partial',
    imported_count: 2,
  });
});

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
  // Numeric ids become strings everywhere, so that links still match. Room members may be objects
  // or bare ids.
  expect(rooms).toEqual([
    {
      source_id: '9',
      name: 'Office',
      member_source_agent_ids: ['1', '2'],
      default_responder_source_id: '2',
    },
  ]);
  // The delegations of the team file come first, followed by those of the agents. The one to Zoe
  // stays although she is only in the directory, and she is reported as unresolved too.
  expect(delegations.map((one) => [one.from_source_agent_id, one.to_source_agent_id])).toEqual([
    ['2', '1'],
    ['1', '2'],
    ['2', '3'],
  ]);
  expect(unresolved_links.map(({ note }) => note)).toEqual(['Zoe']);
  // The first agent gets its own connection and the one that nobody lists, in the order of the
  // connections file.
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
  // A chat with an unknown agent id does not go to the first agent, unlike a chat without any id.
  // Without an agent list, the additional agent is the only one.
  expect(some.agents.map((one) => one.source_agent_id)).toEqual(['a', 'b', 'muse-main']);
  const none = await convertMuseExport(createZip({ 'chats.json': [chat('1')] }));
  expect(none.agents.map((one) => one.source_agent_id)).toEqual(['muse-main']);
});

test.each([
  ['chat.html', true],
  ['__MACOSX/._beans.png', true],
  ['file-1-beans.png', false],
  ['user-1/file_2.dat', false],
])('ChatGPT: reports files as missing only if the archive has none (%s)', async (name, isSaid) => {
  // The message refers to `file-1`. The page of the export and the system's own entries do not
  // count as attached files, but `file_2.dat` does, although it is another file.
  const message = {
    id: 'm',
    author: { role: 'user' },
    content: { parts: [{ asset_pointer: 'file-service://file-1' }] },
  };
  const chats = [{ id: 'c', mapping: { m: { message } } }];
  const { coverage } = await convertChatGptExport(
    createZip({ [name]: 'x', 'conversations.json': chats }),
    NOW,
  );
  const reason = coverage.missing_reasons.find(({ category }) => category === 'attachments');
  // The category's note and the reason must agree on whether the files are in the archive.
  for (const text of [coverage.categories.attachments.note, reason?.message]) {
    expect(text).toMatch(/come over by name/);
    expect(text?.includes('not in the archive')).toBe(isSaid);
  }
});
