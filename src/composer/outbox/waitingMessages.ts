import type { DeviceStorage } from '../../engine/deviceStorage';
import { getUnsentText } from '../../shell/engineState/session/recoverPersonalData';
import type { OutboxStore } from './OutboxStore';
import type { OutboxInput, OutboxItem } from './types';
import { dropUnderWay, keepUnderWay, readUnderWay } from './underWay';

interface WaitingOptions {
  openStore: () => Promise<OutboxStore>;
  storage: DeviceStorage;
  /** Whose messages count here: undefined until a session is known, null without an account. */
  readAccount: () => string | null | undefined;
  /** Outside that time the database is open only while something is read or written. */
  isStarted: () => boolean;
}

/** What this device holds of the person at the page: in the database, and on its way past it. */
export function createWaitingMessages(options: WaitingOptions) {
  const { openStore, storage, readAccount, isStarted } = options;
  let opening: Promise<OutboxStore> | null = null;
  let running = 0;
  /** What this very page has on its way is no leftover of an earlier one. Each message stays that of its
   * writer, who may have signed out by the time at which its sending fails. */
  const ownSends = new Map<string, string | null | undefined>();

  /** A failed opening is forgotten, so that the next use tries again. */
  function open(): Promise<OutboxStore> {
    if (opening) return opening;
    const attempt = openStore();
    opening = attempt;
    attempt.catch(() => {
      if (opening === attempt) opening = null;
    });
    return attempt;
  }

  /** What still runs ends first: a message cut off here would be stored and given back as well. */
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
        // A connection that has failed may be dead, so the next use opens another.
        store.close();
        opening = null;
        throw error;
      });
    } finally {
      running -= 1;
      closeIdle();
    }
  }

  function isOurs({ accountId }: Pick<OutboxItem, 'accountId'>): boolean {
    const account = readAccount();
    return accountId === undefined || account === undefined || account === accountId;
  }

  const signed = <Input extends OutboxInput>(input: Input): Input => {
    const { sendId = '' } = input;
    const accountId = ownSends.has(sendId) ? ownSends.get(sendId) : readAccount();
    return accountId ? { ...input, accountId } : input;
  };

  const list = () => use(async (store) => (await store.list()).filter(isOurs));

  /** Takes over what is, or was, on its way past the database, so that nothing overtakes it. */
  async function adopt(
    store: OutboxStore,
    kept: ReturnType<typeof readUnderWay>,
    newest?: OutboxInput,
  ): Promise<void> {
    for (const message of kept) {
      // A message that has failed comes with what is known of that.
      await store.enqueue(message.sendId === newest?.sendId ? newest : message);
    }
    const sendIds = kept.map((message) => message.sendId);
    dropUnderWay(storage, sendIds);
  }

  return {
    use,
    list,
    adoptLeft: () =>
      use((store) => {
        const left = readUnderWay(storage).filter(({ sendId }) => !ownSends.has(sendId));
        return adopt(store, left);
      }),
    keep(input: OutboxInput & { sendId: string }): boolean {
      ownSends.set(input.sendId, readAccount());
      return keepUnderWay(storage, signed(input));
    },
    drop: (sendIds: string[]) => dropUnderWay(storage, sendIds),

    enqueue: (input: OutboxInput): Promise<OutboxItem> =>
      use(async (store) => {
        const owned = signed(input);
        await adopt(store, readUnderWay(storage), owned);
        return store.enqueue(owned);
      }),

    /** Takes back what the user or the thread no longer needs, unless it is just being sent. */
    removeIdle: (ids: number[]) =>
      use(async (store) => {
        for (const id of ids) {
          if ((await store.get(id))?.status !== 'sending') await store.remove(id);
        }
      }),

    /** Earlier messages name their writer by an address or by the device, which others may use too. Whose
     * they are shows the bot, which belongs to one account. What does not name who is here now may be
     * old, and waits for a press. */
    claim: (accountId: string, names: string[], botIds: Set<string>) =>
      use(async (store) => {
        for (const item of await store.list()) {
          const { id, accountId: name = accountId, botId } = item;
          // On a phone it may be for the bot of another server.
          if (name === accountId || !botIds.has(botId) || name.startsWith('https://')) continue;
          const held = { status: 'failed', lastError: getUnsentText() } as const;
          await store.patch(id, { accountId, ...(!names.includes(name) && held) });
        }
      }),

    /** Frees what a page was sending when it ended. */
    freeAbandoned: () =>
      use(async (store) => {
        for (const { id, status } of await store.list()) {
          if (status === 'sending') await store.patch(id, { status: 'queued' });
        }
      }),

    closeIdle,
  };
}
