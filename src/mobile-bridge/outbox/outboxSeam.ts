/*
 * Keeps drafts and queued texts in two places: maps that live as long as the seam, and IndexedDB,
 * which survives a reload. Writes reach the map first and then the database; reads take both and
 * let the later `updatedAt` win. Callers are not told when the database fails, because the seam
 * continues with its maps. Status updates start from the merged queue, so they also find messages
 * that exist only in memory.
 */
import {
  OUTBOX_DB,
  type OutboxDatabase,
  openOutboxDatabase,
  type StoredDraft,
  type StoredText,
} from '../../composer/outbox/database';
import { newUuid } from '../../engine/newUuid';

type DraftRecord = Omit<StoredDraft, 'key'>;

type NewMessage = Pick<StoredText, 'botId' | 'threadId' | 'text'> &
  Partial<Pick<StoredText, 'accountScope' | 'sendId'>>;

/**
 * Saving and reading must both use this, so that an empty scope leads to "default" each time.
 */
const toAccountScope = (scope: unknown) => String(scope || 'default');
const newSendId = () => `msg_${newUuid()}`;

/**
 * Runs `work` with the database of unsent messages. Returns null if that fails. The data is then
 * kept in memory only.
 */
async function withDatabase<Result>(work: (database: OutboxDatabase) => Promise<Result>) {
  try {
    const database = await openOutboxDatabase();
    // `await` keeps a rejected `work` inside the `try`; without it the caller would get the
    // rejection instead of null.
    return await work(database).finally(() => database.close());
  } catch {
    return null;
  }
}

/**
 * Returns the newer of the two versions. If the database rejected a write, the newer one exists
 * only in memory.
 */
const pickNewer = <Stored extends { updatedAt: number }>(
  inMemory?: Stored,
  stored?: Stored | null,
) =>
  inMemory && (!stored || inMemory.updatedAt >= stored.updatedAt) ? inMemory : (stored ?? null);

/** Stores drafts and queued texts for the phone app. It does not send them. */
export function createOutboxSeam() {
  const drafts = new Map<string, DraftRecord>();
  const queue = new Map<string, StoredText>();

  async function store(message: StoredText): Promise<StoredText> {
    // Runs before the first `await`, so the message is already in memory if the database fails.
    queue.set(message.sendId, message);
    await withDatabase((database) => database.put('queue', message));
    return message;
  }

  async function listVisibleQueue(accountScope: unknown): Promise<StoredText[]> {
    const scope = toAccountScope(accountScope);
    const stored = await withDatabase((database) =>
      database.getAllFromIndex('queue', 'by_account', scope),
    );
    const messages = new Map((stored ?? []).map((message) => [message.sendId, message]));
    // Adds messages that the database lacks and replaces older versions. With `updatedAt` 200 in
    // memory and 100 in the database, the one from memory is listed.
    for (const message of queue.values()) {
      const newest = pickNewer(message, messages.get(message.sendId));
      if (message.accountScope === scope && newest) messages.set(message.sendId, newest);
    }
    return [...messages.values()].sort((a, b) => a.createdAt - b.createdAt);
  }

  return {
    dbName: OUTBOX_DB,
    backgroundWorkerMode: 'HOLD_UNTIL_M2B_SQLITE_LOCK',
    newSendId,
    listVisibleQueue,

    async saveDraft(scope: unknown, thread: unknown, text: unknown): Promise<DraftRecord> {
      const [accountScope, threadId] = [toAccountScope(scope), String(thread || 'main')];
      const draft = { accountScope, threadId, text: String(text ?? ''), updatedAt: Date.now() };
      const key = `${accountScope}::${threadId}`;
      drafts.set(key, draft);
      await withDatabase((database) => database.put('drafts', { key, ...draft }));
      return draft;
    },

    async getDraft(scope: unknown, thread: unknown): Promise<DraftRecord | null> {
      // Must give the same key as `saveDraft`: an empty scope and thread become "default::main" in
      // both.
      const key = `${toAccountScope(scope)}::${thread || 'main'}`;
      const stored = await withDatabase(async (database) => {
        const record = await database.get('drafts', key);
        if (!record) return null;
        const { key: _, ...draft } = record;
        return draft;
      });
      return pickNewer<DraftRecord>(drafts.get(key), stored);
    },

    // A blank `sendId` gets a new id. A known one replaces the queued message and renews
    // `createdAt`, so the message moves behind older ones.
    enqueueTextMessage(message: NewMessage): Promise<StoredText> {
      const now = Date.now();
      return store({
        sendId: message.sendId?.trim() || newSendId(),
        accountScope: toAccountScope(message.accountScope),
        botId: String(message.botId),
        threadId: String(message.threadId),
        text: String(message.text),
        status: 'queued',
        createdAt: now,
        updatedAt: now,
      });
    },

    // Returns null for an id that is not in this scope's queue. `createdAt` stays, so the message
    // keeps its place; without a new code the previous `lastErrorCode` remains.
    async updateItemStatus(
      scope: unknown,
      sendId: string,
      status: string,
      lastErrorCode?: string,
    ): Promise<StoredText | null> {
      const record = (await listVisibleQueue(scope)).find((message) => message.sendId === sendId);
      if (!record) return null;
      const updatedAt = Date.now();
      return store({ ...record, status, updatedAt, ...(lastErrorCode && { lastErrorCode }) });
    },
  };
}
