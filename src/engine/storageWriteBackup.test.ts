// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { deviceStorage, onDeviceWrite } from './deviceStorage';
import { backUpStorageWrites, LATEST_WRITES_DB } from './storageWriteBackup';

beforeEach(() => {
  localStorage.clear();
  // The deletion is not awaited: IndexedDB handles the requests for one database in order, so the
  // next open waits for it. Connections from earlier tests close themselves on `versionchange` and
  // so do not block it.
  indexedDB.deleteDatabase(LATEST_WRITES_DB);
});
afterEach(() => onDeviceWrite(() => {}));

/**
 * Simulates a killed browser: localStorage is reset to its state on the disk. IndexedDB keeps
 * everything.
 */
function simulateKill(disk: object): void {
  localStorage.clear();
  for (const [key, value] of Object.entries(disk)) localStorage.setItem(key, String(value));
}

it('restores writes lost in a browser crash without overwriting other entries', async () => {
  await backUpStorageWrites();
  deviceStorage.write('sent', 'a draft');
  deviceStorage.write('changed', 'old');
  deviceStorage.write('untouched', 'as on the disk');
  // The copy includes the time of the third write. The two changes below get later times, so the
  // next start finds exactly these two in IndexedDB.
  const disk = { ...localStorage };
  deviceStorage.remove('sent');
  deviceStorage.write('changed', 'new');
  simulateKill({ ...disk, untouched: 'changed by an earlier version' });

  await backUpStorageWrites();
  const expected = { changed: 'new', untouched: 'changed by an earlier version' };
  expect(localStorage).toMatchObject(expected);
  expect(localStorage.getItem('sent')).toBeNull();

  // The browser is killed again before the restored entries reach the disk.
  simulateKill(disk);
  // The first restore saved both entries again with later times, so they are still newer than the
  // time in `disk`.
  await backUpStorageWrites();
  expect(localStorage.getItem('changed')).toBe('new');
  expect(localStorage.getItem('sent')).toBeNull();
});

it('keeps a write that is made while the restore is still running', async () => {
  await backUpStorageWrites();
  deviceStorage.write('draft', 'lost');
  // An empty disk has also lost the newest time, which is then read as 0, so each saved write
  // counts as lost.
  simulateKill({});
  const known = backUpStorageWrites();
  deviceStorage.write('draft', 'newest');
  await known;
  expect(localStorage.getItem('draft')).toBe('newest');
  // The second kill shows that the newest text has reached IndexedDB too, not just localStorage.
  simulateKill({});
  await backUpStorageWrites();
  expect(localStorage.getItem('draft')).toBe('newest');
});

it('restores writes only for the same workspace server', async () => {
  const server = 'tolva.mobile.workspace_server.v1';
  localStorage.setItem(server, 'https://desk.example.org');
  await backUpStorageWrites();
  deviceStorage.write('draft', 'for the desk');
  simulateKill({ [server]: 'https://study.example.org' });
  // A write for another server is skipped but stays in IndexedDB, so it can be restored once its
  // server is back.
  await backUpStorageWrites();
  expect(localStorage.getItem('draft')).toBeNull();
  simulateKill({ [server]: 'https://desk.example.org' });
  await backUpStorageWrites();
  expect(localStorage.getItem('draft')).toBe('for the desk');
});

it('deletes backups of writes that are more than an hour old', async () => {
  await backUpStorageWrites();
  deviceStorage.write('draft', 'from yesterday');
  const disk = { ...localStorage };
  // Two hours, which is more than the limit of one hour (3,600,000 ms).
  vi.setSystemTime(Date.now() + 7_200_000);
  // Nothing is lost at this start, so it only deletes the expired write. Without that, the start
  // after the kill would restore the draft.
  await backUpStorageWrites();
  simulateKill({});
  await backUpStorageWrites();
  expect(disk.draft).toBe('from yesterday');
  expect(localStorage.getItem('draft')).toBeNull();
  vi.useRealTimers();
});

it('still writes to localStorage when IndexedDB is missing', async () => {
  vi.stubGlobal('indexedDB', undefined);
  // The failed open is caught inside, so this promise resolves.
  await backUpStorageWrites();
  expect(deviceStorage.write('draft', 'text')).toBe(true);
});
