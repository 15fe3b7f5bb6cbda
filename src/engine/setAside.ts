import {
  type DeviceStorage,
  deviceStorage,
  deviceStorageKeys,
  tabStorage,
  tabStorageKeys,
} from './deviceStorage';

export interface Area {
  name: string;
  storage: DeviceStorage;
  listKeys: () => string[];
}

export const areas: Area[] = [
  { name: 'device', storage: deviceStorage, listKeys: deviceStorageKeys },
  { name: 'tab', storage: tabStorage, listKeys: tabStorageKeys },
];

const shelfOf = (prefix: string, { name }: Area) => `${prefix}${name}:`;

/** One entry after the other, so that a full storage needs no room for two copies. */
function move(from: DeviceStorage, key: string, to: DeviceStorage, name: string): void {
  const value = from.read(key);
  if (value === null) return;
  from.remove(key);
  if (!to.write(name, value)) from.write(key, value);
}

function hasRoom(letters: number): boolean {
  const probe = 'tolva.aside.room';
  const isThere = deviceStorage.write(probe, 'ж'.repeat(letters));
  deviceStorage.remove(probe);
  return isThere;
}

/**
 * Gives the entries that this part of the page's storage holds for somebody other names, so that
 * nobody else meets them. Answers false where there is no room for the names: then all stay.
 */
export function setAside(area: Area, prefix: string, isTheirs: (key: string) => boolean): boolean {
  const { storage, listKeys } = area;
  const shelf = shelfOf(prefix, area);
  const keys = listKeys().filter(isTheirs);
  const sizes = keys.map((key) =>
    storage === deviceStorage ? 0 : key.length + (storage.read(key)?.length ?? 0),
  );
  if (!hasRoom(sizes.reduce((sum, size) => sum + size + shelf.length, 0))) return false;
  for (const key of keys) move(storage, key, deviceStorage, shelf + key);
  return true;
}

/** Gives the entries their own names again. Answers whether there were any. */
export function bringBack(area: Area, prefix: string): boolean {
  const shelf = shelfOf(prefix, area);
  const names = deviceStorageKeys().filter((name) => name.startsWith(shelf));
  for (const name of names) move(deviceStorage, name, area.storage, name.slice(shelf.length));
  return names.length > 0;
}
