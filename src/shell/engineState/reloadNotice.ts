import { type DeviceStorage, tabStorage } from '../../engine/deviceStorage';

const key = 'tolva-last-notice';

/** Saves a notice that the page shows after it has reloaded. */
export const saveReloadNotice = (text: string) => tabStorage.write(key, text);

export function consumeReloadNotice(storage: DeviceStorage): string | null {
  const text = storage.read(key);
  if (text !== null) storage.remove(key);
  return text;
}
