import { type DeviceStorage, tabStorage } from '../../engine/deviceStorage';

const key = 'tolva-last-notice';

/** What this page says once it was loaded anew. */
export const leaveNotice = (text: string) => tabStorage.write(key, text);

export function takeNotice(storage: DeviceStorage): string | null {
  const text = storage.read(key);
  if (text !== null) storage.remove(key);
  return text;
}
