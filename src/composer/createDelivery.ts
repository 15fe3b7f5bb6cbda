import { engineErrorText } from '../engine/errorTexts';
import { getRetryDelay } from '../shell/engineState/sending/followUpQueue';
import { isTemporaryFailure } from './outbox/sendFailures';
import type { OutboxAttachment, OutboxInput } from './outbox/types';
import type { ComposerParts } from './types';

export interface Message extends OutboxInput {
  sendId: string;
  attachments: OutboxAttachment[];
}

/** Delivered or safe on this device; refused by the engine; or nowhere but in the composer. */
export type Outcome = 'safe' | 'refused' | 'unstored';

/**
 * Whether the engine was out of reach, or the session over: the same may succeed later. For an
 * engine on this machine the browser needs no network.
 */
export const isUnreachable = (
  { engine, outbox }: Pick<ComposerParts, 'engine' | 'outbox'>,
  error: unknown,
): boolean => isTemporaryFailure(error, engine.loopbackEngine || outbox.get().browserOnline);

const READY_WITHIN = 1000;

/** Just after the start the outbox still reads what was left unsent. */
function whenReady({ get, subscribe }: ComposerParts['outbox']): Promise<void> {
  if (get().ready) return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      stop();
      resolve();
    };
    const timer = setTimeout(end, READY_WITHIN);
    const stop = subscribe(() => get().ready && end());
  });
}

/** Brings a finished message to the engine at once, or through the outbox where it has to wait. */
export function createDelivery(
  parts: Pick<ComposerParts, 'engine' | 'outbox'>,
  isOnScreen: () => boolean,
) {
  const { engine, outbox } = parts;
  let underWay = 0;

  /** Nothing written later may overtake what has not arrived yet. */
  function mustWait({ threadId, attachments }: Message): boolean {
    const { offline, ready, items } = outbox.get();
    const isBehind = items.some((item) => item.threadId === threadId && item.status !== 'failed');
    const lacksFiles = attachments.some(({ uploaded }) => !uploaded);
    return offline || !ready || isBehind || lacksFiles || engine.get().sending;
  }

  const store = (message: Message, onStored?: () => void): Promise<Outcome> =>
    outbox.enqueue(message, onStored).then(
      () => 'safe',
      () => 'unstored',
    );

  async function sendNow(
    message: Message,
    isFollowUp: boolean,
    onStored?: () => void,
  ): Promise<Outcome> {
    const { botId, threadId, text, sendId, attachments, replyToId = null } = message;
    const references = attachments.flatMap(({ uploaded }) => uploaded ?? []);
    const send = isFollowUp ? engine.queueMessage579 : engine.sendMessage;
    try {
      await send(text, sendId, references, { botId, threadId, replyToId });
      void outbox.acknowledge([sendId]);
      return 'safe';
    } catch (error) {
      const isLost = isUnreachable(parts, error);
      const isOpen = isOnScreen() && engine.get().selection?.threadId === threadId;
      // What is refused goes back into the text field, unless nobody would find it there.
      if (!isLost && isOpen) return 'refused';
      if (isLost) {
        outbox.markNetworkError();
        engine.clearSendError();
      }
      const nextAttemptAt = Date.now() + getRetryDelay(1);
      const lastError = engineErrorText(error);
      return store({ ...message, attempts: 1, nextAttemptAt, lastError }, onStored);
    }
  }

  return {
    /** Whether the engine has to put a message behind others. Without events nobody knows. */
    isFollowUp(): boolean {
      const { busy, selectedQueued579, livePhase } = engine.get();
      return busy || selectedQueued579.length > 0 || livePhase !== 'open';
    },

    /** What is not safe is still kept by the outbox, until it stands in the composer again. */
    async deliver(message: Message, isFollowUp: boolean, onStored?: () => void): Promise<Outcome> {
      const isFirst = underWay === 0;
      underWay += 1;
      try {
        if (isFirst) await whenReady(outbox);
        const canGo = isFirst && !mustWait(message);
        return await (canGo ? sendNow(message, isFollowUp, onStored) : store(message, onStored));
      } finally {
        underWay -= 1;
      }
    },
  };
}
