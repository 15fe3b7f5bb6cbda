import { expect, it } from 'vitest';
import { createItem } from '../../src/engine/migration/jsonStream';
import type { MigrationDocument } from '../../src/engine/migration/migrationDocument';
import { readMigrationDocument } from '../../src/engine/migration/readDocument';
import { previewImport } from './previewImport';

const toJson = (value: unknown) => createItem([Buffer.from(JSON.stringify(value))]);

it('lets other requests run while it formats years of chats, and removes their secrets', async () => {
  const messages = Array.from({ length: 20_000 }, (_, index) => ({
    dedup: { source_message_id: `m${index}` },
    role: 'user',
    at: 1_700_000_000_000 + index,
    text: `Message ${index}`,
  }));
  const secret = `sk-ant-api03-${'abcDEF123'.repeat(8)}`;
  const chats = [
    { source_thread_id: 'long', title: 'Long', messages },
    { source_thread_id: 'empty', title: 'Empty' },
    { source_thread_id: 'key', title: 'Key', messages: [{ text: `My key: ${secret}` }] },
  ];
  const agents = [
    { source_agent_id: 'one', name: 'One', archive_threads: [0, 1] },
    { source_agent_id: 'none', name: 'None' },
    { source_agent_id: 'two', name: 'Two', archive_threads: [2] },
  ];
  const document = readMigrationDocument({
    format: 'tolva.migration/v1',
    agents,
  }) as MigrationDocument;
  let pauses = 0;
  const countPauses = () => {
    pauses += 1;
    timer = setImmediate(countPauses);
  };
  let timer = setImmediate(countPauses);
  const response = await previewImport({ document, chats: chats.map(toJson) });
  clearImmediate(timer);
  expect(pauses).toBeGreaterThan(3);
  const text = await response.text();
  expect(text).not.toContain(secret);
  const preview: MigrationDocument = JSON.parse(text);
  const threads = preview.agents.map(({ archive_threads }) =>
    archive_threads.map((thread) => [thread.title, thread.messages.length]),
  );
  expect(threads).toEqual([
    [
      ['Long', 20_000],
      ['Empty', 0],
    ],
    [],
    [['Key', 1]],
  ]);
  expect(preview.agents[0]?.archive_threads[0]?.messages[19_999]).toMatchObject({
    dedup: { source_thread: 'long', source_message_id: 'm19999' },
    text: 'Message 19999',
  });
  expect(preview.redaction_report.by_kind.api_key).toBeGreaterThan(0);
});
