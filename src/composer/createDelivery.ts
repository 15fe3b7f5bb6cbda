import { engineErrorText } from '../engine/errorTexts';
import { getRetryDelay, isTemporaryFailure } from '../shell/engineState/sending/failedSends';
import { sendsIntoRunningTurn } from '../shell/engineState/sending/followUpQueue';
import type { InFlightMessage } from './outbox/types';
import type { ComposerParts } from './types';

/**
 * `safe`: delivered or stored in the outbox. `refused`: rejected by the engine. `unstored`:
 * neither sent nor stored, so only the composer has it.
 */
export type DeliveryOutcome = 'safe' | 'refused' | 'unstored';

/**
 * Returns true if a later attempt may succeed: the engine is unreachable or the session has
 * expired. An engine on this computer needs no network.
 */
export const isUnreachable = (
  { engine, outbox }: Pick<ComposerParts, 'engine' | 'outbox'>,
  error: unknown,
): boolean => isTemporaryFailure(error, engine.loopbackEngine || outbox.get().browserOnline);

const READY_TIMEOUT_MS = 1000;

/** Waits until the outbox has loaded its stored messages, but no longer than the timeout. */
function waitUntilReady({ get, subscribe }: ComposerParts['outbox']): Promise<void> {
  if (get().ready) return Promise.resolve();
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      stop();
      resolve();
    };
    const timer = setTimeout(finish, READY_TIMEOUT_MS);
    const stop = subscribe(() => get().ready && finish());
  });
}

/** Sends messages to the engine directly, or through the outbox if they have to wait. */
export function createDelivery(
  parts: Pick<ComposerParts, 'engine' | 'outbox'>,
  isOnScreen: () => boolean,
) {
  const { engine, outbox } = parts;
  let activeDeliveries = 0;

  /** Keeps the order of messages: a new one must not overtake one that is still waiting. */
  function mustQueue({ threadId, attachments = [] }: InFlightMessage): boolean {
    const { offline, ready, items } = outbox.get();
    const hasEarlierMessages = items.some(
      (item) => item.threadId === threadId && item.status !== 'failed',
    );
    const lacksFiles = attachments.some(({ uploaded }) => !uploaded);
    return offline || !ready || hasEarlierMessages || lacksFiles || engine.get().sending;
  }

  const enqueue = (message: InFlightMessage, onStored?: () => void): Promise<DeliveryOutcome> =>
    outbox.enqueue(message, onStored).then(
      () => 'safe',
      () => 'unstored',
    );

  async function sendNow(
    message: InFlightMessage,
    isBusy: boolean,
    onStored?: () => void,
  ): Promise<DeliveryOutcome> {
    const { botId, threadId, text, sendId, attachments = [], replyToId = null } = message;
    const references = attachments.flatMap(({ uploaded }) => uploaded ?? []);
    // The connection may have returned since the user pressed Enter, so its state is read here.
    const send = sendsIntoRunningTurn(isBusy, outbox.get().offline)
      ? engine.queueMessage579
      : engine.sendMessage;
    try {
      await send(text, sendId, references, { botId, threadId, replyToId });
      void outbox.acknowledge([sendId]);
      return 'safe';
    } catch (error) {
      const isOffline = isUnreachable(parts, error);
      const isOpen = isOnScreen() && engine.get().selection?.threadId === threadId;
      // A rejected message returns to the text field if its thread is open. Otherwise the outbox
      // stores it, so that the user finds it there.
      if (!isOffline && isOpen) return 'refused';
      if (isOffline) {
        outbox.markNetworkError();
        engine.clearSendError();
      }
      const nextAttemptAt = Date.now() + getRetryDelay(1);
      const lastError = engineErrorText(error);
      return enqueue({ ...message, attempts: 1, nextAttemptAt, lastError }, onStored);
    }
  }

  return {
    /**
     * Returns true if a new message has to wait for others or for the running turn. Without the
     * event stream the state of the bot is unknown, so this assumes that it is working.
     */
    isBusy(): boolean {
      const { busy, selectedQueued579, livePhase } = engine.get();
      return busy || selectedQueued579.length > 0 || livePhase !== 'open';
    },

    /**
     * Sends a message or puts it into the outbox. After any outcome but `safe`, the outbox keeps
     * the copy from `saveInFlight`. The caller removes it once the composer contains the message
     * again.
     */
    async deliver(
      message: InFlightMessage,
      isBusy: boolean,
      onStored?: () => void,
    ): Promise<DeliveryOutcome> {
      const isFirst = activeDeliveries === 0;
      activeDeliveries += 1;
      try {
        if (isFirst) await waitUntilReady(outbox);
        const canSendNow = isFirst && !mustQueue(message);
        return await (canSendNow ? sendNow(message, isBusy, onStored) : enqueue(message, onStored));
      } finally {
        activeDeliveries -= 1;
      }
    },
  };
}
