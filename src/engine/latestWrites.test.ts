// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deviceStorage, followDeviceWrites } from './deviceStorage';
import { keepLatestWrites, LATEST_WRITES_DB } from './latestWrites';

// Both stores outlive a test, and what one test wrote could be given back in the next.
beforeEach(() => {
  localStorage.clear();
  indexedDB.deleteDatabase(LATEST_WRITES_DB);
});
afterEach(() => followDeviceWrites(() => {}));

/**
 * The browser is killed: its page storage is again as the disk has it. The database answers the next
 * page only after it has stored what was written last.
 */
function killWith(disk: object): void {
  // Uses localStorage directly, because a reset through deviceStorage would itself be a write to
  // follow.
  localStorage.clear();
  for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, String(value));
}

it('gives back what the disk had not yet, and nothing older than what it has', async () => {
  await keepLatestWrites();
  deviceStorage.write('sent', 'a draft');
  deviceStorage.write('changed', 'old');
  deviceStorage.write('untouched', 'as on the disk');
  // A copy of what the disk has at this moment; the removal and the change that follow are what
  // the kill loses.
  const disk = { ...localStorage };
  deviceStorage.remove('sent');
  deviceStorage.write('changed', 'new');
  // This value was not written through deviceStorage, and it must win over the recorded one.
  killWith({ ...disk, untouched: 'changed by an earlier version' });

  await keepLatestWrites();
  const expected = { changed: 'new', untouched: 'changed by an earlier version' };
  expect(localStorage).toMatchObject(expected);
  expect(localStorage.getItem('sent')).toBeNull();

  // Killed again before any of that reached the disk.
  killWith(disk);
  // The disk is as old as before, so what was given back the first time must be available a second
  // time.
  await keepLatestWrites();
  expect(localStorage.getItem('changed')).toBe('new');
  expect(localStorage.getItem('sent')).toBeNull();
});

it('keeps what the new page writes before it knows what was lost', async () => {
  await keepLatestWrites();
  deviceStorage.write('draft', 'lost');
  killWith({});
  // Not awaited yet, so the next write happens while the lost value is still being looked up and
  // must not be overwritten by it.
  const known = keepLatestWrites();
  deviceStorage.write('draft', 'newest');
  await known;
  expect(localStorage.getItem('draft')).toBe('newest');
  // The second kill checks that the newer draft reached the database too, not only the page
  // storage.
  killWith({});
  await keepLatestWrites();
  expect(localStorage.getItem('draft')).toBe('newest');
});

it('gives a phone only what belongs to the server that it is with', async () => {
  const server = 'tolva.mobile.workspace_server.v1';
  localStorage.setItem(server, 'https://desk.example.org');
  await keepLatestWrites();
  deviceStorage.write('draft', 'for the desk');
  // With another server the draft is held back but not deleted: it returns once the first address
  // is stored again.
  killWith({ [server]: 'https://study.example.org' });
  await keepLatestWrites();
  expect(localStorage.getItem('draft')).toBeNull();
  killWith({ [server]: 'https://desk.example.org' });
  await keepLatestWrites();
  expect(localStorage.getItem('draft')).toBe('for the desk');
});

it('forgets what has long reached the disk', async () => {
  await keepLatestWrites();
  deviceStorage.write('draft', 'from yesterday');
  const disk = { ...localStorage };
  // Two hours later. Without fake timers this changes only the date, so the asynchronous work of
  // the database goes on. The next call finds the draft still in the page storage and may forget
  // its record.
  vi.setSystemTime(Date.now() + 7_200_000);
  await keepLatestWrites();
  killWith({});
  await keepLatestWrites();
  // Shows that the draft had been stored, so the null below means forgotten, not never written.
  expect(disk.draft).toBe('from yesterday');
  expect(localStorage.getItem('draft')).toBeNull();
  vi.useRealTimers();
});

it('stays out of the way where there is no database', async () => {
  vi.stubGlobal('indexedDB', undefined);
  await keepLatestWrites();
  expect(deviceStorage.write('draft', 'text')).toBe(true);
});
