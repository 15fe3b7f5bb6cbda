/**
 * The one door to the browser's key-value storage. Storage may be full, blocked or absent: a read
 * then gives null, a write does nothing and says so by its result.
 */
export interface DeviceStorage {
  read(key: string): string | null;
  write(key: string, value: string): boolean;
  remove(key: string): void;
}

type Follower = (key: string, value: string | null) => void;

function open(area: () => Storage, tell: Follower = () => {}): DeviceStorage {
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
      tell(key, value);
      return true;
    },
    remove(key) {
      try {
        area().removeItem(key);
      } catch {
        // Nothing was stored that could be removed.
      }
      tell(key, null);
    },
  };
}

let follower: Follower = () => {};

/** Hears of each change of this page to the device's storage, right after it. */
export function followDeviceWrites(next: Follower): void {
  follower = next;
}

/** Survives the tab and the browser. */
export const deviceStorage = open(
  () => window.localStorage,
  (key, value) => follower(key, value),
);
/** Lives as long as the tab. */
export const tabStorage = open(() => window.sessionStorage);

function keysOf(area: () => Storage): string[] {
  try {
    return Object.keys(area());
  } catch {
    return [];
  }
}

export const deviceStorageKeys = () => keysOf(() => window.localStorage);
export const tabStorageKeys = () => keysOf(() => window.sessionStorage);

/** A stored JSON value, or null when there is none that can be read. */
export function readJson(storage: DeviceStorage, key: string): unknown {
  const text = storage.read(key);
  if (text === null) return null;
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
