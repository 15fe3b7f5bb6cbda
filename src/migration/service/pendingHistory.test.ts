/*
 * Checks that chats imported without the engine wait on the device and are uploaded once the
 * engine accepts them. `fake-indexeddb/auto` provides the database for the chats, and `stored`
 * takes the place of `localStorage` for the list of them. `synced` collects the bodies that the
 * engine accepted.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, it, vi } from 'vitest';
import { writeZip } from '../testing/writeZip';
import { openImport } from './openImport';
import { uploadPendingHistory } from './pendingHistory';
import { PENDING_HISTORY_KEY } from './pendingHistoryKey';

const chats = [
  { uuid: 'c', chat_messages: [{ uuid: 'm', sender: 'human', text: 'I grow apples' }] },
];
const file = new File(
  [writeZip([{ name: 'conversations.json', content: JSON.stringify(chats) }])],
  'export.zip',
);
const importTeam = async () => ({ bots: [{ id: 'new', name: 'Claude' }] });

const synced: string[] = [];
/** Mocks an engine that accepts chats or rejects them. */
const mockEngine = (status: number) =>
  vi.stubGlobal('fetch', async (path: string, { body }: RequestInit) => {
    if (path.endsWith('/sync') && status === 200) synced.push(await new Response(body).text());
    // The preview gets 404 whatever the status is, so the import always takes the browser route.
    return new Response('{"added":1}', { status: path.endsWith('/preview') ? 404 : status });
  });

const stored = new Map<string, string>();
const localStorage = {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, text: string) => void stored.set(key, text),
  removeItem: (key: string) => void stored.delete(key),
};
beforeEach(() => {
  stored.clear();
  vi.stubGlobal('window', { localStorage });
  synced.length = 0;
});

it('keeps the chats of a new bot and uploads them once when the engine can store them', async () => {
  mockEngine(404);
  const session = await openImport({ file, platform: 'claude_duet', scope: 'local' });
  expect(await session.commit(new Set(), importTeam)).toMatchObject({ isHistoryKept: true });
  // The upload fails before the list is changed, so the chats are still there for the next
  // attempt.
  await expect(uploadPendingHistory(['new'])).rejects.toThrow();

  mockEngine(200);
  // Chats are uploaded only for the given bots, so another id must send nothing.
  await uploadPendingHistory(['another']);
  expect(synced).toEqual([]);
  await uploadPendingHistory(['new']);
  // The first upload removed the entry from the list, so this call finds nothing to send.
  await uploadPendingHistory(['new']);
  expect(synced).toHaveLength(1);
  const { bot_id, record_id, document } = JSON.parse(synced[0] ?? '');
  expect([bot_id, record_id]).toEqual(['new', 'claude_duet:claude-main']);
  expect(document.agents[0].archive_threads[0].messages[0].text).toBe('I grow apples');
  expect(stored.has(PENDING_HISTORY_KEY)).toBe(false);
});

it('reports that the chats are not kept when the device has no storage', async () => {
  mockEngine(404);
  // The database still works, but the list cannot be stored. Chats without a list entry would not
  // be found again, so they count as not kept.
  vi.stubGlobal('window', {});
  const session = await openImport({ file, platform: 'claude_duet', scope: 'local' });
  expect(await session.commit(new Set(), importTeam)).toMatchObject({ isHistoryKept: false });
});
