import { type DeviceStorage, readJson } from '../../engine/deviceStorage';
import { collect, isRecord } from '../../engine/records/coerce';
import { getUnsentText } from '../../shell/engineState/session/recoverPersonalData';
import type { OutboxStore } from './OutboxStore';
import type { InFlightMessage, OutboxInput, OutboxItem } from './types';

const inFlightKey = 'tolva-under-way-v1';

function parseInFlightMessage(value: unknown): InFlightMessage | null {
  if (!isRecord(value)) return null;
  const texts = ['sendId', 'botId', 'threadId', 'text'];
  if (texts.some((name) => typeof value[name] !== 'string')) return null;
  const message = value as unknown as InFlightMessage;
  const attachments = message.attachments?.map((file) => ({ ...file, blob: new Blob() }));
  return { ...message, ...(attachments && { attachments }) };
}

/**
 * Returns the messages that are being sent, and those that were being sent when an earlier page
 * closed.
 */
const readInFlightMessages = (storage: DeviceStorage): InFlightMessage[] =>
  collect(readJson(storage, inFlightKey), parseInFlightMessage);

function writeInFlightMessages(storage: DeviceStorage, messages: InFlightMessage[]): boolean {
  if (messages.length > 0) return storage.write(inFlightKey, JSON.stringify(messages));
  storage.remove(inFlightKey);
  return true;
}

/**
 * Saves a message before it is sent. The write is synchronous and happens together with clearing
 * the composer, so the message is never lost or stored twice, whenever the page closes.
 */
const saveInFlightMessage = (storage: DeviceStorage, message: InFlightMessage): boolean =>
  writeInFlightMessages(storage, [...readInFlightMessages(storage), message]);

function removeInFlightMessages(storage: DeviceStorage, sendIds: string[]): void {
  const all = readInFlightMessages(storage);
  const remaining = all.filter((message) => !sendIds.includes(message.sendId));
  if (remaining.length !== all.length) writeInFlightMessages(storage, remaining);
}

interface OutboxStorageOptions {
  openStore: () => Promise<OutboxStore>;
  storage: DeviceStorage;
  /**
   * Returns the account whose messages are visible: undefined while the session is unknown, null
   * without an account.
   */
  readAccount: () => string | null | undefined;
  /** While the outbox is stopped, the database is opened only for single operations. */
  isStarted: () => boolean;
}

/**
 * Stores the unsent messages of the current user: the outbox in IndexedDB, and the messages in
 * flight in the device storage.
 */
export function createOutboxStorage(options: OutboxStorageOptions) {
  const { openStore, storage, readAccount, isStarted } = options;
  let opening: Promise<OutboxStore> | null = null;
  let running = 0;
  /**
   * The authors of the messages that this page has sent directly, by send id. Messages in this
   * map are not left over from an earlier page. The author is stored, because they may have
   * signed out by the time a message fails.
   */
  const authorsBySendId = new Map<string, string | null | undefined>();

  /** Opens the database. A failed attempt is not cached, so the next operation tries again. */
  function open(): Promise<OutboxStore> {
    if (opening) return opening;
    const attempt = openStore();
    opening = attempt;
    attempt.catch(() => {
      if (opening === attempt) opening = null;
    });
    return attempt;
  }

  /**
   * Closes the database when no operation is running. If it closed during an operation, the
   * message would be stored and also returned to the composer.
   */
  function closeIdle(): void {
    if (running > 0 || isStarted()) return;
    void opening?.then((store) => store.close()).catch(() => {});
    opening = null;
  }

  async function use<Result>(work: (store: OutboxStore) => Promise<Result>): Promise<Result> {
    running += 1;
    try {
      const store = await open();
      return await work(store).catch((error) => {
        // The connection may be dead after an error, so the next operation opens a new one.
        store.close();
        opening = null;
        throw error;
      });
    } finally {
      running -= 1;
      closeIdle();
    }
  }

  function belongsToAccount({ accountId }: Pick<OutboxItem, 'accountId'>): boolean {
    const account = readAccount();
    return accountId === undefined || account === undefined || account === accountId;
  }

  const withAccount = <Input extends OutboxInput>(input: Input): Input => {
    const { sendId = '' } = input;
    const accountId = authorsBySendId.has(sendId) ? authorsBySendId.get(sendId) : readAccount();
    return accountId ? { ...input, accountId } : input;
  };

  const list = () => use(async (store) => (await store.list()).filter(belongsToAccount));

  /** Moves messages in flight into the database, so that later messages cannot overtake them. */
  async function moveToDatabase(
    store: OutboxStore,
    inFlight: ReturnType<typeof readInFlightMessages>,
    newInput?: OutboxInput,
  ): Promise<void> {
    for (const message of inFlight) {
      // If this is the message that is being added, its new data contains the number of attempts
      // and the last error.
      await store.enqueue(message.sendId === newInput?.sendId ? newInput : message);
    }
    const sendIds = inFlight.map((message) => message.sendId);
    removeInFlightMessages(storage, sendIds);
  }

  return {
    use,
    list,
    recoverInFlight: () =>
      use((store) => {
        const abandoned = readInFlightMessages(storage).filter(
          ({ sendId }) => !authorsBySendId.has(sendId),
        );
        return moveToDatabase(store, abandoned);
      }),
    /**
     * Saves a copy of a message that is sent directly, so that it is not lost if the page closes
     * before the engine has answered. Returns false if the device could not store it.
     */
    saveInFlight(input: InFlightMessage): boolean {
      authorsBySendId.set(input.sendId, readAccount());
      return saveInFlightMessage(storage, withAccount(input));
    },
    removeInFlight: (sendIds: string[]) => removeInFlightMessages(storage, sendIds),

    enqueue: (input: OutboxInput): Promise<OutboxItem> =>
      use(async (store) => {
        const message = withAccount(input);
        await moveToDatabase(store, readInFlightMessages(storage), message);
        return store.enqueue(message);
      }),

    /** Removes messages, except those that are being sent. */
    removeIdle: (ids: number[]) =>
      use(async (store) => {
        for (const id of ids) {
          if ((await store.get(id))?.status !== 'sending') await store.remove(id);
        }
      }),

    /**
     * Assigns messages of older versions to an account. Those versions identified the author by
     * an e-mail address or by the device, which several people may share. The bot decides,
     * because it belongs to one account. Messages with an unknown author are marked as failed, so
     * that the user has to confirm them.
     */
    claim: (accountId: string, names: string[], botIds: Set<string>) =>
      use(async (store) => {
        for (const item of await store.list()) {
          const { id, accountId: name = accountId, botId } = item;
          // In the phone app, an author that is a URL belongs to another server.
          if (name === accountId || !botIds.has(botId) || name.startsWith('https://')) continue;
          const failedFields = { status: 'failed', lastError: getUnsentText() } as const;
          await store.patch(id, { accountId, ...(!names.includes(name) && failedFields) });
        }
      }),

    /** Resets messages that a closed page was sending, so that they are sent again. */
    resetAbandoned: () =>
      use(async (store) => {
        for (const { id, status } of await store.list()) {
          if (status === 'sending') await store.patch(id, { status: 'queued' });
        }
      }),

    closeIdle,
  };
}
