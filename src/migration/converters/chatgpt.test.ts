/*
 * Converts small ChatGPT exports, zipped in memory, and checks the resulting document; one test
 * calls the message reader directly for code. The conversion tests build a chat's `mapping` of
 * linked nodes, store it as conversations.json and then look at threads, coverage or the thrown
 * error. A fixed NOW is passed in place of the clock.
 */
import { expect, test } from 'vitest';
import type { MigrationAgent, MigrationDocument } from '../../engine/migration/migrationDocument';
import { createZip } from '../testing/writeZip';
import { chatGptMessageParts, convertChatGptExport } from './chatgpt';

const NOW = 1_800_000_000_000;

const getAgent = ({ agents }: MigrationDocument, id: string) =>
  agents.find(({ source_agent_id }) => source_agent_id === id) as MigrationAgent;

/**
 * The message id gets the prefix `m-`, so it differs from the node key and the tests can tell
 * which one became a parent id. Without a message argument the node is a bare link in the tree.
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

const hidden = { metadata: { is_visually_hidden_from_conversation: true } };

test('ChatGPT: imports every branch and marks the one that was shown as the main branch', async () => {
  // The root has no message and `h` is hidden, so both answers must link past `h` to `m-q`.
  // `current_node` is `a2`, which makes the second answer the main branch although `a1` is listed
  // first.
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
  // The attachment has no id, so it gets the node key and its position: one image came before it,
  // hence `a2:1`.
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
  expect(chatGptMessageParts(ran).text).toBe('```python\n# Count\nprint(1)\n```');
  expect(chatGptMessageParts({ ...ran, language: 'unknown' }).text).toMatch(/^```text\n/);
});

test('ChatGPT: reads a chat with a circular message tree without hanging', async () => {
  // Each node names the other as its parent, so neither is a root and the walk visits nothing.
  const mapping = {
    ...createChatGptNode('a', 'b', ['b'], createChatGptMessage('user', 'A', 1)),
    ...createChatGptNode('b', 'a', ['a']),
  };
  const chats = [{ id: 'c', current_node: 'a', mapping }];
  const document = await convertChatGptExport(createZip({ 'conversations.json': chats }), NOW);
  expect(getAgent(document, 'chatgpt-main').archive_threads).toEqual([]);
});

test.each([
  ['chat.html', true],
  ['__MACOSX/._beans.png', true],
  ['file-1-beans.png', false],
  ['user-1/file_2.dat', false],
])('ChatGPT: reports files as missing only if the archive has none (%s)', async (name, isSaid) => {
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
  for (const text of [coverage.categories.attachments.note, reason?.message]) {
    expect(text).toMatch(/come over by name/);
    expect(text?.includes('not in the archive')).toBe(isSaid);
  }
});
