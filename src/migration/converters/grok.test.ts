/*
 * Runs the Grok converter on small archives and checks the roles and attachments that come out.
 */
import { expect, test } from 'vitest';
import type { MigrationAgent, MigrationDocument } from '../../engine/migration/migrationDocument';
import { createZip } from '../testing/writeZip';
import { convertGrokExport } from './grok';

const NOW = 1_800_000_000_000;

const getAgent = ({ agents }: MigrationDocument, id: string) =>
  agents.find(({ source_agent_id }) => source_agent_id === id) as MigrationAgent;

test('Grok: reads every chat format and skips duplicate replies', async () => {
  const reply = { _id: 'r1', message: 'Hi', sender: 'human', create_time: 5 };
  const picture = { id: 'r2', sender: 'grok', generated_image_urls: ['https://x.example/cat.png'] };
  // The first chat is wrapped and holds the reply "r1" twice, once in a wrapper, so three
  // responses give two messages. The second chat has no wrapper and keeps its replies under
  // another key.
  const chats = [
    { conversation: { id: 'a', title: 'Cats' }, responses: [{ response: reply }, reply, picture] },
    { id: 'b', messages: [{ ...reply, sender: 'system' }] },
  ];
  // The chats may be the whole file or sit under a key, and both have to give the same result.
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
    // The picture is just an address, so its name comes from the last part of the path and its id
    // from the reply id and the index.
    expect(threads[0]?.messages[1]?.attachments).toEqual([
      { source_id: 'r2:0', name: 'cat.png', status: 'metadata_only' },
    ]);
  }
});
