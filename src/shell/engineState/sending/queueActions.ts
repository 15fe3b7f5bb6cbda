/*
 * Lets the user push a waiting follow-up through at once or take it out of its queue. Both actions
 * first claim the queue id, so a second press or the local queue's own run cannot handle the same
 * item. A local item is sent from here after the running turn has been stopped. An engine item is
 * steered by the engine, with stopping the turn as the fallback.
 */
import {
  cancelQueued579,
  interrupt579,
  steerQueued579,
} from '../../../engine/endpoints/sendMessage';
import { engineErrorText } from '../../../engine/errorTexts';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { put } from '../maps';
import type { QueuedFollowUp } from '../types';
import { addOnce, steerResultKind } from './followUpQueue';
import type { LocalQueue } from './localQueue';

/**
 * The set must be the one that the local queue uses, because its `send` and `putBack` release the
 * claims of local items.
 */
export function createQueueActions(
  context: InnerContext,
  followUpQueue: LocalQueue,
  claimedIds: Set<string>,
) {
  const { api, core } = context;

  function removeFromEngineQueue({ queueId, threadId }: QueuedFollowUp): void {
    core.set(({ engineQueues }) => {
      const left = engineQueues[threadId]?.filter((item) => item.queueId !== queueId);
      return left ? { engineQueues: put(engineQueues, threadId, left) } : {};
    });
  }

  async function stopTurn({ botId, threadId }: QueuedFollowUp): Promise<boolean> {
    // A rejected request counts as not stopped, so callers only have to check a boolean.
    const isStopped = await interrupt579(api, botId, threadId).then(
      (outcome) => outcome.ok,
      () => false,
    );
    if (!isStopped) {
      const notice = 'Не удалось остановить текущий ход. Сообщение осталось в очереди.';
      core.set({ notice: translate(notice) });
    }
    return isStopped;
  }

  async function stopAndSend(item: QueuedFollowUp): Promise<'stop-and-send' | 'error'> {
    // While in flight, the item marks its thread as being sent to. The local queue therefore does
    // not start another item of this thread when the turn ends.
    followUpQueue.takeOut(item);
    if (!(await stopTurn(item))) {
      followUpQueue.putBack(item);
      return 'error';
    }
    try {
      await followUpQueue.send(item);
      return 'stop-and-send';
    } catch (error) {
      // Returns the item to the front of the queue and releases its claim, so the user can try
      // again.
      followUpQueue.putBack(item);
      core.set({ notice: engineErrorText(error) });
      return 'error';
    }
  }

  async function steerInEngine(
    item: QueuedFollowUp,
  ): Promise<'steered' | 'stop-and-send' | 'gone' | 'error'> {
    const { botId, threadId, queueId } = item;
    const kind = steerResultKind(await steerQueued579(api, botId, queueId, threadId));
    if (kind === 'steered' || kind === 'gone') {
      // A missing message says nothing about whether the engine can steer, so only a real success
      // sets this.
      if (kind === 'steered') core.set({ engineSteers579: true });
      removeFromEngineQueue(item);
      void context.actions.loadThread(botId, threadId);
      return kind;
    }
    if (kind === 'error') {
      core.set({ notice: translate('Не удалось направить сообщение. Оно осталось в очереди.') });
      return kind;
    }
    core.set({ engineSteers579: false });
    // After the turn has stopped, the engine sends the queued message and removes it from its
    // queue.
    return (await stopTurn(item)) ? kind : 'error';
  }

  return {
    async steer579(item: QueuedFollowUp): Promise<'steered' | 'stop-and-send' | 'gone' | 'error'> {
      if (!addOnce(claimedIds, item.queueId)) return 'gone';
      // Needs no release here, since `stopAndSend` handles its own failures through the local
      // queue.
      if (item.where === 'local') return stopAndSend(item);
      try {
        const kind = await steerInEngine(item);
        // Covers both a failed steering and a turn that could not be stopped.
        if (kind === 'error') claimedIds.delete(item.queueId);
        return kind;
      } catch (error) {
        claimedIds.delete(item.queueId);
        core.set({ notice: engineErrorText(error) });
        return 'error';
      }
    },

    async unqueue579(item: QueuedFollowUp): Promise<boolean> {
      const { botId, queueId, threadId, where } = item;
      if (!addOnce(claimedIds, queueId)) return false;
      if (where === 'local') {
        core.set(({ localQueue }) => ({
          localQueue: localQueue.filter((other) => other.queueId !== queueId),
        }));
        claimedIds.delete(queueId);
        return true;
      }
      try {
        const { ok, status } = await cancelQueued579(api, botId, queueId, threadId);
        // With a 404 the engine no longer holds the item, so it leaves the list although the
        // removal did not succeed.
        if (ok || status === 404) removeFromEngineQueue(item);
        if (ok) return true;
        if (status === 404) {
          core.set({ notice: translate('Это сообщение уже отправлено.') });
          void context.actions.loadThread(botId, threadId);
          return false;
        }
        const notice = 'Не удалось убрать сообщение из очереди. Попробуйте ещё раз.';
        core.set({ notice: translate(notice) });
      } catch (error) {
        core.set({ notice: engineErrorText(error) });
      }
      // Reached after other failures and exceptions. A success or a 404 has returned earlier and
      // keeps the claim.
      claimedIds.delete(queueId);
      return false;
    },
  };
}
