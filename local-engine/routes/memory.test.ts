/*
 * Tests the memory routes of a bot through a running `TestEngine`: writing notes, reading them
 * back and reverting changes through the journal. Each test gets a new engine, and `write` and
 * `journal` share the base path of its main bot. The tests pass the hash from one write to the
 * next as `expectedHash`, and they expect journal entries newest first.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';

let tolva: TestEngine;
let memory: string;
beforeEach(async () => {
  tolva = await TestEngine.start();
  memory = `/api/bots/${(await tolva.mainBot()).id}/memory`;
});
afterEach(() => tolva.remove());

/**
 * Without `expectedHash` the caller names no version it has read. The tests expect that to work
 * for a new note and to give 409 when the note already holds a different text.
 */
const write = (path: string, text: string, expectedHash?: string) =>
  tolva.call('PUT', `${memory}/file`, { path, text, expectedHash });

interface Entry {
  id: string;
  kind: string;
  canRevert: boolean;
}
const journal = async () =>
  (await tolva.call<{ entries: Entry[] }>('GET', `${memory}/journal`)).body.entries;

test('stores notes per bot, and rejects a change to an outdated version', async () => {
  const first = await write('MEMORY.md', 'Likes tea');
  await write('memory/garden.md', 'Peas');
  await write('memory/log/2026-01-05.md', 'Rain');
  // "Likes tea" is one line of 9 bytes. The note under `memory/log/` appears in `logs` and not
  // among the topics.
  expect((await tolva.call('GET', memory)).body).toMatchObject({
    text: 'Likes tea',
    index: { lines: 1, bytes: 9, truncated: false },
    topics: [{ path: 'memory/garden.md', name: 'garden' }],
    logs: [{ name: '2026-01-05' }],
  });

  // The same hash is used twice. The first write matches it and changes the text, so the second
  // write names an outdated version and gets the current text back.
  const hash = String(first.body.hash);
  await write('MEMORY.md', 'Likes coffee', hash);
  const late = await write('MEMORY.md', 'Likes milk', hash);
  expect(late).toMatchObject({ status: 409, body: { current: 'Likes coffee' } });
  expect((await write('../MEMORY.md', 'x')).status).toBe(400);
  // This letter takes two bytes in UTF-8, so the note has 140,000 characters but 280,000 bytes.
  expect((await write('memory/long.md', 'ж'.repeat(140_000))).status).toBe(413);
});

test('returns the memory index shortened as in conversations, and a single note in full', async () => {
  const text = Array.from({ length: 250 }, (_, line) => `- ${line}`).join('\n');
  await write('MEMORY.md', text);
  const current = (await tolva.call<{ text: string }>('GET', memory)).body;
  // `index.lines` counts all 250 lines of the note, while the returned `text` stops after 200.
  expect(current).toMatchObject({ index: { lines: 250, truncated: true } });
  expect(current.text.split('\n')).toHaveLength(200);
  expect((await tolva.call('GET', `${memory}/file?path=MEMORY.md`)).body.text).toBe(text);
});

test('rejects a change that would overwrite an unread note or recreate a deleted one', async () => {
  const { hash } = (await write('MEMORY.md', 'Likes tea')).body;
  const unread = await write('MEMORY.md', 'Mine');
  expect(unread).toMatchObject({ status: 409, body: { current: 'Likes tea', currentHash: hash } });
  // The client repeats a change because the first response was lost.
  expect((await write('MEMORY.md', 'Likes tea', 'old')).status).toBe(200);

  await write('memory/garden.md', 'Peas');
  // The newest entry comes first, so this is the creation of the garden note. Reverting it deletes
  // the note.
  const [made] = await journal();
  await tolva.call('POST', `${memory}/journal/${made?.id}/revert`, {});
  // A hash says that the client edited an existing note, so the write is refused once that note is
  // gone. Without a hash the same text counts as a new note and is accepted.
  const gone = await write('memory/garden.md', 'Peas and beans', 'hash of the peas');
  expect(gone).toMatchObject({ status: 409, body: { current: '', currentHash: '' } });
  expect((await write('memory/garden.md', 'Peas and beans')).status).toBe(200);
});

test('only the latest change of a note can be reverted', async () => {
  const { hash } = (await write('MEMORY.md', 'One')).body;
  await write('MEMORY.md', 'One\nTwo', String(hash));
  const [second, first] = await journal();
  expect([second, first]).toMatchObject([
    { kind: 'updated', added: 1, removed: 0, diff: '+Two', canRevert: true },
    { kind: 'created', canRevert: false, revertUnavailableReason: expect.any(String) },
  ]);
  const revert = (entry?: Entry) => tolva.call('POST', `${memory}/journal/${entry?.id}/revert`, {});
  // The first change cannot be undone yet, because the current text comes from the second one.
  expect((await revert(first)).status).toBe(409);
  // A second call has the same result as the first.
  for (const _ of [1, 2]) expect((await revert(second)).status).toBe(200);
  expect((await tolva.call('GET', memory)).body.text).toBe('One');
  // The current text is the one that the first change wrote, so that change can now be reverted.
  await revert(first);
  expect((await tolva.call('GET', `${memory}/file?path=MEMORY.md`)).status).toBe(404);
  // Reverts are journaled as changes too. From oldest to newest: "One" was created, updated to two
  // lines, updated back to "One" and deleted. The repeated revert added no entry, or there would
  // be five.
  expect((await journal()).map(({ kind }) => kind)).toEqual([
    'deleted',
    'updated',
    'updated',
    'created',
  ]);
});
