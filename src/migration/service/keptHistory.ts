import { type DBSchema, openDB } from 'idb';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { KEPT_HISTORY_KEY } from './keptHistoryKey';
import { migrationFetch } from './migrationFetch';

/** The chats of a new bot, as an engine takes them that has a place for them. */
export interface BotHistory {
  botId: string;
  body: Blob;
}

interface Waiting {
  botId: string;
  /** Under which its chats lie in the database. */
  key: number;
}

interface HistorySchema extends DBSchema {
  chats: { key: number; value: Blob };
}

const openDatabase = () =>
  openDB<HistorySchema>('tolva-kept-history-v1', 1, {
    upgrade: (database) => void database.createObjectStore('chats', { autoIncrement: true }),
  });

const isWaiting = (one: unknown): one is Waiting =>
  typeof (one as Waiting | null)?.key === 'number' && typeof (one as Waiting).botId === 'string';

function readWaiting(): Waiting[] {
  const list = readJson(deviceStorage, KEPT_HISTORY_KEY);
  return Array.isArray(list) ? list.filter(isWaiting) : [];
}

function writeWaiting(list: Waiting[]): boolean {
  if (list.length > 0) return deviceStorage.write(KEPT_HISTORY_KEY, JSON.stringify(list));
  deviceStorage.remove(KEPT_HISTORY_KEY);
  return true;
}

/** Keeps chats on this device until the engine has a place for them. Answers whether there was room. */
export async function keepHistory(histories: BotHistory[]): Promise<boolean> {
  if (histories.length === 0) return true;
  try {
    const database = await openDatabase();
    const kept: Waiting[] = [];
    for (const { botId, body } of histories) {
      kept.push({ botId, key: await database.add('chats', body) });
    }
    const isListed = writeWaiting([...readWaiting(), ...kept]);
    if (!isListed) for (const { key } of kept) await database.delete('chats', key);
    database.close();
    return isListed;
  } catch {
    return false;
  }
}

/** Gives the bots that are here the chats that wait for them. What the engine does not take goes on
 * waiting. */
export async function deliverHistory(botIds: readonly string[]): Promise<void> {
  const database = await openDatabase();
  try {
    for (const { botId, key } of readWaiting()) {
      if (!botIds.includes(botId)) continue;
      const body = await database.get('chats', key);
      if (body) await migrationFetch('/sync', { body, isWriting: true });
      writeWaiting(readWaiting().filter((one) => one.key !== key));
      await database.delete('chats', key);
    }
  } finally {
    database.close();
  }
}
