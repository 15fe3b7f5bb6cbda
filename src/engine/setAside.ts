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

const shelfOf = (prefix: string, { name }: Area) => `${prefix}${name}`;

/** Several tabs may hold an entry of the same name: the second one stands on the first free place. */
function findPlace(shelf: string, key: string): string {
  for (let place = 0; ; place += 1) {
    const name = `${shelf}${place || ''}:${key}`;
    if (deviceStorage.read(name) === null) return name;
  }
}

/** The entries on a shelf by their own names, of each the one that was put there first. */
function listShelf(shelf: string): Map<string, string> {
  const places = deviceStorageKeys().flatMap((name) => {
    const [, place, key] = /^(\d*):(.*)$/s.exec(name.slice(shelf.length)) ?? [];
    return name.startsWith(shelf) && key !== undefined ? { name, key, place: Number(place) } : [];
  });
  return new Map(
    places.sort((one, other) => other.place - one.place).map((at) => [at.key, at.name]),
  );
}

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
  if (!hasRoom(sizes.reduce((sum, size) => sum + size + shelf.length + 1, 0))) return false;
  for (const key of keys) move(storage, key, deviceStorage, findPlace(shelf, key));
  return true;
}

/** Gives the entries their own names again. Answers whether there were any. What another tab held
 * beside them waits for the next tab. */
export function bringBack(area: Area, prefix: string): boolean {
  const entries = listShelf(shelfOf(prefix, area));
  for (const [key, name] of entries) move(deviceStorage, name, area.storage, key);
  return entries.size > 0;
}
