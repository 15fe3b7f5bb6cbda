/**
 * Access to localStorage and sessionStorage that never throws, even if the storage is full,
 * blocked or missing. `read` then returns null and `write` returns false.
 */
export interface DeviceStorage {
  read(key: string): string | null;
  write(key: string, value: string): boolean;
  remove(key: string): void;
}

type WriteListener = (key: string, value: string | null) => void;

function openStorage(area: () => Storage, onWrite: WriteListener = () => {}): DeviceStorage {
  return {
    read(key) {
      try {
        return area().getItem(key);
      } catch {
        return null;
      }
    },
    write(key, value) {
      try {
        area().setItem(key, value);
      } catch {
        return false;
      }
      onWrite(key, value);
      return true;
    },
    remove(key) {
      try {
        area().removeItem(key);
      } catch {
        // If the storage is blocked, it contains nothing that has to be removed.
      }
      onWrite(key, null);
    },
  };
}

let writeListener: WriteListener = () => {};

/** Sets the listener that is called after each write of this page to localStorage. */
export function onDeviceWrite(listener: WriteListener): void {
  writeListener = listener;
}

/** localStorage: kept when the browser closes. */
export const deviceStorage = openStorage(
  () => window.localStorage,
  (key, value) => writeListener(key, value),
);
/** sessionStorage: kept until the tab closes. */
export const tabStorage = openStorage(() => window.sessionStorage);

const pageId = Math.random().toString(36).slice(2);
let editCount = 0;

/**
 * Beside each copy of a draft stands which pages have typed in it, and the number of their last edit. This tells the
 * same text in several tabs from one that was typed independently.
 */
export const editsKey = (key: string) => `${key}.edits`;

/** The edits of the drafts that this page has read or stored, in case sessionStorage is full. */
const ownEdits = new Map<string, string>();
const readOwnEdits = (key: string) => tabStorage.read(editsKey(key)) ?? ownEdits.get(key);

/**
 * Keeps texts that exist nowhere else. Each tab has its own copy, because the same chat can be open
 * in several tabs. The device has the latest copy, with which new tabs start. `sentDrafts.ts` tells
 * which copies were sent.
 */
export const draftStorage = {
  read(key: string): string | null {
    const own = tabStorage.read(key);
    const value = own ?? deviceStorage.read(key);
    if (!value) return null;
    const edits = (own === null ? deviceStorage : tabStorage).read(editsKey(key)) ?? '';
    ownEdits.set(key, edits);
    if (own === null && tabStorage.write(key, value)) tabStorage.write(editsKey(key), edits);
    return value;
  },
  /** While localStorage has no space for the value, `shortened` outlives the tab. */
  write(key: string, value: string, shortened = value): void {
    const before = JSON.parse(readOwnEdits(key) || '{}');
    editCount += 1;
    const edits = JSON.stringify({ ...before, [pageId]: editCount });
    ownEdits.set(key, edits);
    for (const storage of [tabStorage, deviceStorage]) storage.write(editsKey(key), edits);
    const isInTab = tabStorage.write(key, value);
    // An older copy in the tab would be read first.
    if (!isInTab) tabStorage.remove(key);
    const isOnDevice = [value, shortened].some((copy) => deviceStorage.write(key, copy));
    // An older copy on the device would come back after the text was sent.
    if (!isOnDevice && isInTab) deviceStorage.remove(key);
  },
  /** Removes the text of this tab. If the copies differ, the one on the device is of another tab. */
  remove(key: string): void {
    const isSame = (deviceStorage.read(editsKey(key)) ?? '') === readOwnEdits(key);
    for (const storage of isSame ? [tabStorage, deviceStorage] : [tabStorage])
      for (const name of [key, editsKey(key)]) storage.remove(name);
    // After a reload, this tab does not show the text of another one.
    tabStorage.write(key, '');
    ownEdits.delete(key);
  },
};

function listKeys(area: () => Storage): string[] {
  try {
    return Object.keys(area());
  } catch {
    return [];
  }
}

export const deviceStorageKeys = () => listKeys(() => window.localStorage);
export const tabStorageKeys = () => listKeys(() => window.sessionStorage);

/** Returns a stored JSON value, or null if there is none or it is invalid. */
export function readJson(storage: Pick<DeviceStorage, 'read'>, key: string): unknown {
  const text = storage.read(key);
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
