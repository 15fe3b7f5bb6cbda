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
 * Keeps texts that exist nowhere else. Each tab has its own copy, because the same chat can be open
 * in several tabs. The device has the latest copy, with which new tabs start. While localStorage is
 * full, `write` returns false and the text is kept only for this tab.
 */
export const draftStorage: DeviceStorage = {
  read(key) {
    const own = tabStorage.read(key);
    const value = own ?? deviceStorage.read(key);
    if (own === null && value !== null) tabStorage.write(key, value);
    return value;
  },
  write(key, value) {
    const isInTab = tabStorage.write(key, value);
    // An older copy in the tab would be read first.
    if (!isInTab) tabStorage.remove(key);
    const isOnDevice = deviceStorage.write(key, value);
    // An older copy on the device would come back after the text was sent.
    if (!isOnDevice && isInTab) deviceStorage.remove(key);
    return isOnDevice;
  },
  remove(key) {
    // If the copies differ, the one on the device belongs to another tab.
    if (deviceStorage.read(key) === tabStorage.read(key)) deviceStorage.remove(key);
    tabStorage.remove(key);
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
export function readJson(storage: DeviceStorage, key: string): unknown {
  const text = storage.read(key);
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
