import { deviceStorage, onDeviceWrite } from './deviceStorage';
import { phoneApp } from './phoneApp';

interface Write {
  /** The server whose data is in localStorage, and the storage key. */
  place: [server: string, key: string];
  /** Null if the entry was removed. */
  value: string | null;
  at: number;
}

export const LATEST_WRITES_DB = 'tolva-latest-writes-v1';
/**
 * The key under which localStorage contains the time of its own newest write. If IndexedDB
 * contains later writes, localStorage has lost them.
 */
const NEWEST_KEY = 'tolva.newest-write';
/**
 * The key of the server whose data localStorage contains. The phone app replaces the data when it
 * switches to another server.
 */
const SERVER_KEY = 'tolva.mobile.workspace_server.v1';
/**
 * Older writes are deleted from IndexedDB, because the browser has written them from localStorage
 * to the disk long before.
 */
const MAX_WRITE_AGE_MS = 3_600_000;

const readNewestTime = () => Number(deviceStorage.read(NEWEST_KEY)) || 0;
const getPlace = (key: string): Write['place'] => [deviceStorage.read(SERVER_KEY) ?? '', key];

// This file is part of the first screen, so it uses IndexedDB without the library that others use.
const getResult = <Result>(request: IDBRequest<Result>): Promise<Result> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });

const openWrites = (database: IDBDatabase) => {
  const change = database.transaction('writes', 'readwrite');
  return { change, writes: change.objectStore('writes') };
};

function saveWrite(database: IDBDatabase, write: Write): void {
  try {
    const { change, writes } = openWrites(database);
    writes.put(write);
    change.commit();
  } catch {
    // The browser has closed the database. localStorage still has the entry.
  }
}

async function openDatabase(): Promise<IDBDatabase> {
  const request = indexedDB.open(LATEST_WRITES_DB, 1);
  request.onupgradeneeded = () =>
    request.result.createObjectStore('writes', { keyPath: 'place' }).createIndex('at', 'at');
  const database = await getResult(request);
  // Closes the database, so that this page does not block an upgrade to the next version.
  database.onversionchange = () => database.close();
  return database;
}

/**
 * Copies each write to localStorage into IndexedDB as well, and restores the writes that the last
 * page lost. Browsers may write localStorage to the disk up to a minute late. If the system kills
 * the browser before that, as phones often do, recent writes are lost. IndexedDB stores a write
 * immediately.
 */
export async function backUpStorageWrites(): Promise<void> {
  await phoneApp()?.ready;
  const newest = readNewestTime();
  let database: IDBDatabase | undefined;
  /**
   * Writes that this page makes before the lost writes are loaded. They are newer, so they are
   * kept.
   */
  const earlyWrites = new Map<string, Write>();
  let isComplete = false;

  onDeviceWrite((key, value) => {
    if (key === NEWEST_KEY) return;
    const at = Math.max(Date.now(), readNewestTime() + 1);
    // The entry itself is already in localStorage. The time has to follow it: if it were newer
    // than the entries, lost writes would not be restored.
    deviceStorage.write(NEWEST_KEY, String(at));
    const write = { place: getPlace(key), value, at };
    if (!isComplete) earlyWrites.set(key, write);
    if (database) saveWrite(database, write);
  });

  try {
    database = await openDatabase();
    for (const write of earlyWrites.values()) saveWrite(database, write);
    const later = IDBKeyRange.lowerBound(newest, true);
    const lostWrites: Write[] = await getResult(
      openWrites(database).writes.index('at').getAll(later),
    );
    for (const { place, value } of lostWrites) {
      const [server, key] = place;
      if (earlyWrites.has(key) || server !== getPlace(key)[0]) continue;
      // Counts as a new write, because this page may also be killed before the entry reaches the
      // disk.
      if (value === null) deviceStorage.remove(key);
      else deviceStorage.write(key, value);
    }
    const expired = IDBKeyRange.upperBound(Date.now() - MAX_WRITE_AGE_MS);
    const { writes } = openWrites(database);
    for (const place of await getResult(writes.index('at').getAllKeys(expired))) {
      writes.delete(place);
    }
  } catch {
    // Without IndexedDB, there is no second copy, and writes are stored only in localStorage.
    if (!database) onDeviceWrite(() => {});
  } finally {
    isComplete = true;
    earlyWrites.clear();
  }
}
