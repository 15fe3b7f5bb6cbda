/*
 * Checks the round trip from a bot list through memory storage back to restored bots, and the
 * limits around it. The cases cover shortened titles, skipped writes, the limit on bots, a
 * selection that does not fit its bot, and damaged records that must read as null.
 */
import { expect, it, vi } from 'vitest';
import { makeBot, makeThread, memoryStorage } from '../testEngine';
import {
  buildOfflineContext,
  readOfflineContext,
  restoreOfflineBots,
  saveOfflineContext,
} from './offlineContext';

const key = 'tolva-offline-context-v1';
/**
 * The 200-character title is longer than the 120 characters kept, so the restored title shows
 * where it was cut.
 */
const bots = [
  makeBot('a', { isDefault: true }),
  makeBot('b', {
    color: 'mint',
    mainThreadId: 'b-old',
    tasks: [makeThread('b-old', { title: 'First' }), makeThread('b-2', { title: 'x'.repeat(200) })],
  }),
];
const selection = { botId: 'b', threadId: 'b-2' };

it('restores the workspace that was open last', () => {
  const storage = memoryStorage();
  expect(saveOfflineContext(buildOfflineContext(bots, selection, 5), storage)).toBe(true);
  const context = readOfflineContext(storage);
  expect(context?.selection).toMatchObject(selection);
  // The selected bot comes back first although it is second in the list, because building puts it
  // in front.
  const [b, a] = restoreOfflineBots(context ?? fail());
  expect(b).toMatchObject({ id: 'b', color: 'mint', mainThreadId: 'b-old', busy: false });
  expect(b?.tasks.map((task) => task.title)).toEqual(['First', 'x'.repeat(120)]);
  // The only stored thread has no title, so no task is restored for it.
  expect(a).toMatchObject({ id: 'a', isDefault: true, tasks: [] });
});

/**
 * Tests run after the module has loaded, so the first test can call this constant although it is
 * declared further down.
 */
const fail = (): never => {
  throw new Error('nothing was stored');
};

it('writes only if the content has changed', () => {
  const storage = memoryStorage();
  const write = vi.spyOn(storage, 'write');
  saveOfflineContext(buildOfflineContext(bots, selection, 5), storage);
  // Only the time differs, 5 against 6, and the comparison leaves the time out.
  saveOfflineContext(buildOfflineContext(bots, selection, 6), storage);
  expect(write).toHaveBeenCalledTimes(1);
});

it('keeps the selected bot and 49 others, without archived bots', () => {
  const listed = Array.from({ length: 60 }, (_, at) => makeBot(`bot${at}`));
  const many = [makeBot('archived', { hidden: true }), ...listed];
  // The bot at index 55 lies beyond the first 50, so it survives only because it is moved to the
  // front. bot0 to bot48 fill the other 49 places.
  const context = buildOfflineContext(many, { botId: 'bot55', threadId: 'bot55-main' }, 0);
  expect(context?.bots).toHaveLength(50);
  expect(context?.bots[0]?.id).toBe('bot55');
  expect(context?.bots.at(-1)?.id).toBe('bot48');
});

it('stores nothing for a thread that belongs to another bot', () => {
  expect(buildOfflineContext(bots, { botId: 'a', threadId: 'b-2' }, 0)).toBeNull();
});

it.each([
  ['invalid JSON', () => '{'],
  ['another version', (text: string) => text.replace('"v":1', '"v":2')],
  ['an invalid bot', (text: string) => text.replace('"name":"a"', '"name":7')],
  [
    'a selected thread that is missing',
    (text: string) =>
      text
        .replaceAll('"threadId":"b-2","t', '"threadId":"b-3","t')
        .replace('"botId":"b","threadId":"b-3"', '"botId":"b","threadId":"b-9"'),
  ],
])('ignores a stored context with %s', (_, damage) => {
  const storage = memoryStorage();
  saveOfflineContext(buildOfflineContext(bots, selection, 5), storage);
  // In the last case the bot's own thread entry becomes b-3 while the selection becomes b-9, so
  // each part is well formed but the two no longer match.
  storage.write(key, damage(storage.read(key) ?? ''));
  expect(readOfflineContext(storage)).toBeNull();
});
