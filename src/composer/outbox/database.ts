import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import type { OutboxItem } from './types';

export interface StoredDraft {
  /** Account scope and thread id, joined by two colons. */
  key: string;
  accountScope: string;
  threadId: string;
  text: string;
  updatedAt: number;
}

export interface StoredText {
  sendId: string;
  accountScope: string;
  botId: string;
  threadId: string;
  text: string;
  status: string;
  createdAt: number;
  updatedAt: number;
  lastErrorCode?: string;
}

/** `drafts` and `queue` belong to the phone app, which opens the same database. */
interface OutboxSchema extends DBSchema {
  outbox: { key: number; value: OutboxItem; indexes: { sendId: string } };
  drafts: { key: string; value: StoredDraft };
  queue: { key: string; value: StoredText; indexes: { by_account: string } };
}

export type OutboxDatabase = IDBPDatabase<OutboxSchema>;

export const OUTBOX_DB = 'tolva-outbox-v1';

/** Some browsers never answer to the first open after a start. */
const openingTime = 5000;

/** Whoever opens the database first creates the stores of all. */
export function openOutboxDatabase(name = OUTBOX_DB): Promise<OutboxDatabase> {
  if (typeof indexedDB === 'undefined') {
    return Promise.reject(new Error('IndexedDB is not available'));
  }
  return new Promise((resolve, reject) => {
    setTimeout(() => reject(new Error('IndexedDB open timed out')), openingTime);
    openDB<OutboxSchema>(name, 1, {
      upgrade(database) {
        const outbox = database.createObjectStore('outbox', { keyPath: 'id', autoIncrement: true });
        outbox.createIndex('sendId', 'sendId', { unique: true });
        database.createObjectStore('drafts', { keyPath: 'key' });
        const queue = database.createObjectStore('queue', { keyPath: 'sendId' });
        queue.createIndex('by_account', 'accountScope');
      },
      blocked: () => reject(new Error('IndexedDB open blocked')),
      // An open page never holds up the next version.
      blocking: (_current, _next, event) => (event.target as IDBDatabase).close(),
    }).then(resolve, reject);
  });
}
