/*
 * Stores one record that maps bot ids to their notification setting, where nothing but the value
 * `true` counts as on.
 */
import { isRecord } from '../../../engine/records/coerce';
import { storedValue } from '../../../engine/storedValue';

const notifySettings = storedValue<Readonly<Record<string, unknown>>>({
  key: 'tolva-r18-bot-notify',
  initial: {},
  // Parsed JSON that is not a record is given up as undefined, so the lookups below can rely on an
  // object.
  read(text) {
    const stored: unknown = JSON.parse(text);
    return isRecord(stored) ? stored : undefined;
  },
  write: JSON.stringify,
});

export const isBotNotifyOn = (botId: string): boolean =>
  Object.hasOwn(notifySettings.get(), botId) && notifySettings.get()[botId] === true;

export function setBotNotify(botId: string, isOn: boolean): void {
  // Copies the other entries, since the whole record is written at once.
  notifySettings.set({ ...notifySettings.read(), [botId]: isOn });
}

export const isAnyBotNotifyOn = (): boolean => Object.values(notifySettings.get()).includes(true);
