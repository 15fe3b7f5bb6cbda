import { isRecord } from '../../../engine/records/coerce';
import { storedValue } from '../../../engine/storedValue';

const wishes = storedValue<Readonly<Record<string, unknown>>>({
  key: 'tolva-r18-bot-notify',
  initial: {},
  read(text) {
    const stored: unknown = JSON.parse(text);
    return isRecord(stored) ? stored : undefined;
  },
  write: JSON.stringify,
});

/** Whether this device tells when the bot is done. */
export const isBotNotifyOn = (botId: string): boolean =>
  Object.hasOwn(wishes.get(), botId) && wishes.get()[botId] === true;

export function setBotNotify(botId: string, isOn: boolean): void {
  wishes.set({ ...wishes.read(), [botId]: isOn });
}
