import { deviceStorage, readJson } from '../../../engine/deviceStorage';

const storageKey = 'tolva-2a-ui-pinned-bots';
export const CLASSIC_PINS = 4;

/** The ids of the pinned bots; null when none were ever chosen. */
export function readPinnedBots(): string[] | null {
  const stored = readJson(deviceStorage, storageKey);
  if (!Array.isArray(stored)) return null;
  const ids = stored.filter((id): id is string => typeof id === 'string' && id !== '');
  return [...new Set(ids)].slice(0, CLASSIC_PINS);
}

export const storePinnedBots = (ids: string[]) =>
  deviceStorage.write(storageKey, JSON.stringify(ids));
