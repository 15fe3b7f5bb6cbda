import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import type { OutboxItem } from './types';

export interface StoredDraft {
  /** The account scope and the thread id, joined by two colons. */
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

/** The phone app opens the same database. It uses `drafts` and `queue`. */
interface OutboxSchema extends DBSchema {
  outbox: { key: number; value: OutboxItem; indexes: { sendId: string } };
  drafts: { key: string; value: StoredDraft };
  queue: { key: string; value: StoredText; indexes: { by_account: string } };
}

export type OutboxDatabase = IDBPDatabase<OutboxSchema>;

export const OUTBOX_DB = 'tolva-outbox-v1';

/** Some browsers never answer the first request after a start. */
const openTimeoutMs = 5000;

/**
 * Creates all object stores, because the client and the phone app share the database and either
 * may open it first.
 */
export function openOutboxDatabase(name = OUTBOX_DB): Promise<OutboxDatabase> {
  if (typeof indexedDB === 'undefined') {
    return Promise.reject(new Error('IndexedDB is not available'));
  }
  return new Promise((resolve, reject) => {
    setTimeout(() => reject(new Error('IndexedDB open timed out')), openTimeoutMs);
    openDB<OutboxSchema>(name, 1, {
      upgrade(database) {
        const outbox = database.createObjectStore('outbox', { keyPath: 'id', autoIncrement: true });
        outbox.createIndex('sendId', 'sendId', { unique: true });
        database.createObjectStore('drafts', { keyPath: 'key' });
        const queue = database.createObjectStore('queue', { keyPath: 'sendId' });
        queue.createIndex('by_account', 'accountScope');
      },
      blocked: () => reject(new Error('IndexedDB open blocked')),
      // Closes the connection, so that another page can upgrade the database.
      blocking: (_current, _next, event) => (event.target as IDBDatabase).close(),
    }).then(resolve, reject);
  });
}
