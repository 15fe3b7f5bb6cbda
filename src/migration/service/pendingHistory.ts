import { type DBSchema, openDB } from 'idb';
import { deviceStorage, readJson } from '../../engine/deviceStorage';
import { migrationFetch } from './migrationFetch';
import { PENDING_HISTORY_KEY } from './pendingHistoryKey';

/** The chats of a new bot, as a request body for the engine. */
export interface BotHistory {
  botId: string;
  body: Blob;
}

interface PendingChats {
  botId: string;
  /** The number under which IndexedDB contains these chats. */
  key: number;
}

interface HistorySchema extends DBSchema {
  chats: { key: number; value: Blob };
}

const openDatabase = () =>
  openDB<HistorySchema>('tolva-kept-history-v1', 1, {
    upgrade: (database) => void database.createObjectStore('chats', { autoIncrement: true }),
  });

const isPendingChats = (one: unknown): one is PendingChats =>
  typeof (one as PendingChats | null)?.key === 'number' &&
  typeof (one as PendingChats).botId === 'string';

function readPending(): PendingChats[] {
  const list = readJson(deviceStorage, PENDING_HISTORY_KEY);
  return Array.isArray(list) ? list.filter(isPendingChats) : [];
}

function writePending(list: PendingChats[]): boolean {
  if (list.length > 0) return deviceStorage.write(PENDING_HISTORY_KEY, JSON.stringify(list));
  deviceStorage.remove(PENDING_HISTORY_KEY);
  return true;
}

/**
 * Stores chats on this device until the engine accepts them. Returns false if the storage is
 * full.
 */
export async function savePendingHistory(histories: BotHistory[]): Promise<boolean> {
  if (histories.length === 0) return true;
  try {
    const database = await openDatabase();
    const added: PendingChats[] = [];
    for (const { botId, body } of histories) {
      added.push({ botId, key: await database.add('chats', body) });
    }
    const isListed = writePending([...readPending(), ...added]);
    if (!isListed) for (const { key } of added) await database.delete('chats', key);
    database.close();
    return isListed;
  } catch {
    return false;
  }
}

/** Uploads the stored chats of these bots. Chats that the engine rejects stay on the device. */
export async function uploadPendingHistory(botIds: readonly string[]): Promise<void> {
  const database = await openDatabase();
  try {
    for (const { botId, key } of readPending()) {
      if (!botIds.includes(botId)) continue;
      const body = await database.get('chats', key);
      if (body) await migrationFetch('/sync', { body, isWriting: true });
      writePending(readPending().filter((one) => one.key !== key));
      await database.delete('chats', key);
    }
  } finally {
    database.close();
  }
}
