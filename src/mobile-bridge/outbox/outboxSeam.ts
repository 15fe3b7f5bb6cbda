import {
  OUTBOX_DB,
  type OutboxDatabase,
  openOutboxDatabase,
  type StoredDraft,
  type StoredText,
} from '../../composer/outbox/database';

type DraftRecord = Omit<StoredDraft, 'key'>;

type NewMessage = Pick<StoredText, 'botId' | 'threadId' | 'text'> &
  Partial<Pick<StoredText, 'accountScope' | 'sendId'>>;

const scopeOf = (scope: unknown) => String(scope || 'default');
const newSendId = () => `msg_${crypto.randomUUID()}`;

/** Null when the database cannot be used: then the page's memory has to do. */
async function use<Result>(work: (database: OutboxDatabase) => Promise<Result>) {
  try {
    const database = await openOutboxDatabase();
    return await work(database).finally(() => database.close());
  } catch {
    return null;
  }
}

/** A write that the database did not take stands only in the page's memory. */
const later = <Stored extends { updatedAt: number }>(here?: Stored, stored?: Stored | null) =>
  here && (!stored || here.updatedAt >= stored.updatedAt) ? here : (stored ?? null);

/** Keeps drafts and texts to be sent for the phone app. Nothing here sends. */
export function createOutboxSeam() {
  const drafts = new Map<string, DraftRecord>();
  const queue = new Map<string, StoredText>();

  async function store(message: StoredText): Promise<StoredText> {
    queue.set(message.sendId, message);
    await use((database) => database.put('queue', message));
    return message;
  }

  async function listVisibleQueue(accountScope: unknown): Promise<StoredText[]> {
    const scope = scopeOf(accountScope);
    const stored = await use((database) => database.getAllFromIndex('queue', 'by_account', scope));
    const all = new Map((stored ?? []).map((message) => [message.sendId, message]));
    for (const message of queue.values()) {
      const newest = later(message, all.get(message.sendId));
      if (message.accountScope === scope && newest) all.set(message.sendId, newest);
    }
    return [...all.values()].sort((a, b) => a.createdAt - b.createdAt);
  }

  return {
    dbName: OUTBOX_DB,
    backgroundWorkerMode: 'HOLD_UNTIL_M2B_SQLITE_LOCK',
    newSendId,
    listVisibleQueue,

    async saveDraft(scope: unknown, thread: unknown, text: unknown): Promise<DraftRecord> {
      const [accountScope, threadId] = [scopeOf(scope), String(thread || 'main')];
      const draft = { accountScope, threadId, text: String(text ?? ''), updatedAt: Date.now() };
      const key = `${accountScope}::${threadId}`;
      drafts.set(key, draft);
      await use((database) => database.put('drafts', { key, ...draft }));
      return draft;
    },

    async getDraft(scope: unknown, thread: unknown): Promise<DraftRecord | null> {
      const key = `${scopeOf(scope)}::${thread || 'main'}`;
      const stored = await use(async (database) => {
        const found = await database.get('drafts', key);
        if (!found) return null;
        const { key: _, ...draft } = found;
        return draft;
      });
      return later<DraftRecord>(drafts.get(key), stored);
    },

    enqueueTextMessage(message: NewMessage): Promise<StoredText> {
      const now = Date.now();
      return store({
        sendId: message.sendId?.trim() || newSendId(),
        accountScope: scopeOf(message.accountScope),
        botId: String(message.botId),
        threadId: String(message.threadId),
        text: String(message.text),
        status: 'queued',
        createdAt: now,
        updatedAt: now,
      });
    },

    async updateItemStatus(
      scope: unknown,
      sendId: string,
      status: string,
      lastErrorCode?: string,
    ): Promise<StoredText | null> {
      const found = (await listVisibleQueue(scope)).find((message) => message.sendId === sendId);
      if (!found) return null;
      const updatedAt = Date.now();
      return store({ ...found, status, updatedAt, ...(lastErrorCode && { lastErrorCode }) });
    },
  };
}
