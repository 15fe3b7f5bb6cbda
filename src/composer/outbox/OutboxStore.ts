/*
 * Keeps outgoing messages in one IndexedDB store, where a message has a numeric id and a send id.
 * enqueue() and patch() read and write within a single transaction, so overlapping calls cannot
 * act on stale data. Lookups return null when nothing matches.
 */
import { newUuid } from '../../engine/newUuid';
import { type OutboxDatabase, openOutboxDatabase } from './database';
import type { OutboxInput, OutboxItem } from './types';

/** Stores the waiting messages in IndexedDB. */
export class OutboxStore {
  constructor(private readonly database: OutboxDatabase) {}

  static async open(name?: string): Promise<OutboxStore> {
    return new OutboxStore(await openOutboxDatabase(name));
  }

  /** Adds a message. If its send id is already stored, the stored message stays unchanged. */
  async enqueue({ id: _id, ...input }: OutboxInput): Promise<OutboxItem> {
    // The order of the fields matters: `input` overrides the defaults above it, such as the new
    // send id, but cannot override the status below it.
    const item: Omit<OutboxItem, 'id'> = {
      sendId: newUuid(),
      createdAt: Date.now(),
      attempts: 0,
      nextAttemptAt: 0,
      lastError: null,
      attachments: [],
      ...input,
      status: 'queued',
    };
    const transaction = this.database.transaction('outbox', 'readwrite');
    const existing = await transaction.store.index('sendId').get(item.sendId);
    if (existing) return existing;
    const id = await transaction.store.add(item as OutboxItem);
    // Waits for the commit, so a returned item is really stored.
    await transaction.done;
    return { ...item, id };
  }

  list(): Promise<OutboxItem[]> {
    return this.database.getAll('outbox');
  }

  async get(id: number): Promise<OutboxItem | null> {
    return (await this.database.get('outbox', id)) ?? null;
  }

  async getBySendId(sendId: string): Promise<OutboxItem | null> {
    return (await this.database.getFromIndex('outbox', 'sendId', sendId)) ?? null;
  }

  async patch(id: number, changes: Partial<OutboxItem>): Promise<OutboxItem | null> {
    const transaction = this.database.transaction('outbox', 'readwrite');
    const item = await transaction.store.get(id);
    if (!item) return null;
    // `id` and `sendId` come last, so `changes` cannot give the message another identity.
    const changed = { ...item, ...changes, id, sendId: item.sendId };
    await transaction.store.put(changed);
    await transaction.done;
    return changed;
  }

  remove(id: number): Promise<void> {
    return this.database.delete('outbox', id);
  }

  close(): void {
    this.database.close();
  }
}
