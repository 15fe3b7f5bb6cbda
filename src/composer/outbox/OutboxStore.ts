import { newId } from '../../engine/client/headers';
import { type OutboxDatabase, openOutboxDatabase } from './database';
import type { OutboxInput, OutboxItem } from './types';

/** The waiting messages in the browser's database. */
export class OutboxStore {
  constructor(private readonly database: OutboxDatabase) {}

  static async open(name?: string): Promise<OutboxStore> {
    return new OutboxStore(await openOutboxDatabase(name));
  }

  /** Adds a message once for its send id; what stands there already stays as it is. */
  async enqueue({ id: _id, ...input }: OutboxInput): Promise<OutboxItem> {
    const item: Omit<OutboxItem, 'id'> = {
      sendId: newId(),
      createdAt: Date.now(),
      attempts: 0,
      nextAttemptAt: 0,
      lastError: null,
      attachments: [],
      ...input,
      status: 'queued',
    };
    const change = this.database.transaction('outbox', 'readwrite');
    const known = await change.store.index('sendId').get(item.sendId);
    if (known) return known;
    const id = await change.store.add(item as OutboxItem);
    await change.done;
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
    const change = this.database.transaction('outbox', 'readwrite');
    const item = await change.store.get(id);
    if (!item) return null;
    const changed = { ...item, ...changes, id, sendId: item.sendId };
    await change.store.put(changed);
    await change.done;
    return changed;
  }

  remove(id: number): Promise<void> {
    return this.database.delete('outbox', id);
  }

  close(): void {
    this.database.close();
  }
}
