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

/**
 * The texts that this page has last read or stored on the device. While sessionStorage is full,
 * they tell its own texts from those of other tabs.
 */
const ownCopies = new Map<string, string>();

/** Holds the time at which this tab has taken over a text from another one. */
export const takenOverKey = (key: string) => `${key}.taken-over`;

/**
 * Keeps texts that exist nowhere else. Each tab has its own copy, because the same chat can be open
 * in several tabs. The device has the latest copy, with which new tabs start.
 */
export const draftStorage = {
  read(key: string): string | null {
    const own = tabStorage.read(key);
    const value = own ?? deviceStorage.read(key);
    if (value === null) return null;
    if (own === null && tabStorage.write(key, value))
      tabStorage.write(takenOverKey(key), `${Date.now()}`);
    ownCopies.set(key, value);
    return value;
  },
  /** While localStorage has no space for the value, `shortened` outlives the tab. */
  write(key: string, value: string, shortened = value): void {
    tabStorage.remove(takenOverKey(key));
    const isInTab = tabStorage.write(key, value);
    // An older copy in the tab would be read first.
    if (!isInTab) tabStorage.remove(key);
    const stored = [value, shortened].find((copy) => deviceStorage.write(key, copy));
    if (stored !== undefined) ownCopies.set(key, stored);
    // An older copy on the device would come back after the text was sent.
    else if (isInTab) deviceStorage.remove(key);
  },
  /** Removes the text of this tab. If the copies differ, the one on the device is of another tab. */
  remove(key: string, isSame = (one: string | null, other: string | null) => one === other): void {
    const own = tabStorage.read(key) ?? ownCopies.get(key) ?? null;
    if (isSame(deviceStorage.read(key), own)) deviceStorage.remove(key);
    tabStorage.remove(key);
    tabStorage.remove(takenOverKey(key));
    ownCopies.delete(key);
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
