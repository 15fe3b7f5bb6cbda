import {
  type DeviceStorage,
  deviceStorage,
  deviceStorageKeys,
  tabStorage,
  tabStorageKeys,
} from './deviceStorage';

export interface StorageArea {
  name: string;
  storage: DeviceStorage;
  listKeys: () => string[];
}

export const storageAreas: StorageArea[] = [
  { name: 'device', storage: deviceStorage, listKeys: deviceStorageKeys },
  { name: 'tab', storage: tabStorage, listKeys: tabStorageKeys },
];

const getStashPrefix = (prefix: string, { name }: StorageArea) => `${prefix}${name}`;

/** Several tabs may stash an entry with the same key. Later entries get a number. */
function findFreeKey(stashPrefix: string, key: string): string {
  for (let number = 0; ; number += 1) {
    const name = `${stashPrefix}${number || ''}:${key}`;
    if (deviceStorage.read(name) === null) return name;
  }
}

/**
 * Returns the stashed entries by their original keys. If a key was stashed several times, the
 * first entry is returned.
 */
function listStash(stashPrefix: string): Map<string, string> {
  const places = deviceStorageKeys().flatMap((name) => {
    const [, place, key] = /^(\d*):(.*)$/s.exec(name.slice(stashPrefix.length)) ?? [];
    return name.startsWith(stashPrefix) && key !== undefined
      ? { name, key, place: Number(place) }
      : [];
  });
  return new Map(
    places.sort((one, other) => other.place - one.place).map((at) => [at.key, at.name]),
  );
}

/** Entries are moved one by one, so that a full storage needs no space for a second copy. */
function moveEntry(from: DeviceStorage, key: string, to: DeviceStorage, name: string): void {
  const value = from.read(key);
  if (value === null) return;
  from.remove(key);
  if (!to.write(name, value)) from.write(key, value);
}

function hasFreeSpace(characters: number): boolean {
  const probe = 'tolva.aside.room';
  const isStored = deviceStorage.write(probe, 'ж'.repeat(characters));
  deviceStorage.remove(probe);
  return isStored;
}

/**
 * Moves the entries of a user to other keys, so that no other user sees them. Returns false and
 * moves nothing if there is not enough space.
 */
export function stashEntries(
  area: StorageArea,
  prefix: string,
  shouldStash: (key: string) => boolean,
): boolean {
  const { storage, listKeys } = area;
  const stashPrefix = getStashPrefix(prefix, area);
  const keys = listKeys().filter(shouldStash);
  const sizes = keys.map((key) =>
    storage === deviceStorage ? 0 : key.length + (storage.read(key)?.length ?? 0),
  );
  if (!hasFreeSpace(sizes.reduce((sum, size) => sum + size + stashPrefix.length + 1, 0)))
    return false;
  for (const key of keys) moveEntry(storage, key, deviceStorage, findFreeKey(stashPrefix, key));
  return true;
}

/**
 * Moves the entries back to their original keys. Returns false if there were none. Entries with
 * the same key from another tab stay stashed for the next tab.
 */
export function restoreEntries(area: StorageArea, prefix: string): boolean {
  const entries = listStash(getStashPrefix(prefix, area));
  for (const [key, name] of entries) moveEntry(deviceStorage, name, area.storage, key);
  return entries.size > 0;
}
