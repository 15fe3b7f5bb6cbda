import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { deviceStorage, followDeviceWrites } from './deviceStorage';
import { phoneApp } from './phoneApp';

interface Write {
  /** Whose storage it went into, and the key there. */
  place: [server: string, key: string];
  /** Null where the entry was removed. */
  value: string | null;
  at: number;
}

interface Writes extends DBSchema {
  writes: { key: [string, string]; value: Write; indexes: { at: number } };
}

export const LATEST_WRITES_DB = 'tolva-latest-writes-v1';
/** Stands in the page's storage itself: a later write than this one never reached the disk there. */
const NEWEST_KEY = 'tolva.newest-write';
/** The phone app exchanges the page's storage when it changes the server. */
const SERVER_KEY = 'tolva.mobile.workspace_server.v1';
/** Far longer than any browser takes to write its page storage to the disk. */
const KEPT_MS = 3_600_000;

const readNewest = () => Number(deviceStorage.read(NEWEST_KEY)) || 0;
const placeOf = (key: string): Write['place'] => [deviceStorage.read(SERVER_KEY) ?? '', key];

function store(database: IDBPDatabase<Writes>, write: Write): void {
  try {
    const change = database.transaction('writes', 'readwrite');
    change.store.put(write).catch(() => {});
    change.done.catch(() => {});
    change.commit();
  } catch {
    // The browser has closed the database. The page's own storage has the entry all the same.
  }
}

const openDatabase = () =>
  openDB<Writes>(LATEST_WRITES_DB, 1, {
    upgrade(database) {
      database.createObjectStore('writes', { keyPath: 'place' }).createIndex('at', 'at');
    },
    // An open page never holds up the next version.
    blocking: (_current, _next, event) => (event.target as IDBDatabase).close(),
  });

/**
 * Browsers write the page's storage to the disk up to a minute late, and lose it when the system ends
 * them before: phones do that to every app. An indexed database is safe at once, so each write goes
 * there as well, in the same moment. Gives back what the last page has lost.
 */
export async function keepLatestWrites(): Promise<void> {
  await phoneApp()?.ready;
  const newest = readNewest();
  let database: IDBPDatabase<Writes> | undefined;
  /** What this page has written before it knew what the last one had lost. */
  const early = new Map<string, Write>();
  let isComplete = false;

  followDeviceWrites((key, value) => {
    if (key === NEWEST_KEY) return;
    const at = Math.max(Date.now(), readNewest() + 1);
    // After the entry itself: whatever is marked as written must be there.
    deviceStorage.write(NEWEST_KEY, String(at));
    const write = { place: placeOf(key), value, at };
    if (!isComplete) early.set(key, write);
    if (database) store(database, write);
  });

  try {
    database = await openDatabase();
    for (const write of early.values()) store(database, write);
    const later = IDBKeyRange.lowerBound(newest, true);
    const lost = await database.getAllFromIndex('writes', 'at', later);
    for (const { place, value } of lost) {
      const [server, key] = place;
      if (early.has(key) || server !== placeOf(key)[0]) continue;
      // As a new write: this page, too, may be ended before that reaches the disk.
      if (value === null) deviceStorage.remove(key);
      else deviceStorage.write(key, value);
    }
    const old = IDBKeyRange.upperBound(Date.now() - KEPT_MS);
    const change = database.transaction('writes', 'readwrite');
    for (const place of await change.store.index('at').getAllKeys(old)) {
      await change.store.delete(place);
    }
    await change.done;
  } catch {
    // Without the database everything is as safe as the browser makes it.
    if (!database) followDeviceWrites(() => {});
  } finally {
    isComplete = true;
    early.clear();
  }
}
