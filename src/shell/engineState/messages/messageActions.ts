import { restoreAttachmentTags } from '../../../engine/attachmentTags';
import type { BranchFailure } from '../../../engine/endpoints/branches';
import {
  editMessageSeq65,
  forkFromMessageSeq65,
  switchBranchSeq65,
} from '../../../engine/endpoints/branches';
import { createThread } from '../../../engine/endpoints/threads';
import { newUuid } from '../../../engine/newUuid';
import { emitPageEvent } from '../../../engine/pageEvents';
import type { Message } from '../../../engine/records/types';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { markContinued } from '../live/saveStoppedAnswers';
import { put } from '../maps';
import { latestBranchLeaf } from '../threads/branches';
import { mergeIntoThread } from '../threads/threadCache';
import type { Selection } from '../types';

/** Formats a message as a quote that starts a new conversation. */
export const quoteForFork = (text: string) =>
  text
    .trim()
    .slice(0, 600)
    .split('\n')
    .map((line) => `> ${line}`)
    .join('\n');

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

export function createMessageActions(context: InnerContext) {
  const { api, core, switchingThreads } = context;

  const notify = (key: string) => core.set({ notice: translate(key) });

  function refuse({ busy, refusal }: BranchFailure, key: string): false {
    // If the bot is shared, `RentedDock` explains this error above the text field and offers
    // help.
    if (refusal) core.set({ sendErrorRaw: refusal, sendError: refusal });
    else notify(busy ? 'Дождитесь конца ответа и попробуйте ещё раз' : key);
    return false;
  }

  const setLeaf = (threadId: string, leafId: string | null) =>
    core.set(({ activeLeafByThread }) => ({
      activeLeafByThread: put(activeLeafByThread, threadId, leafId),
    }));

  const sendNew = (text: string, sendId: string, to: Selection) =>
    context.actions.sendMessage(text, sendId, [], { ...to, replyToId: null }).then(
      () => true,
      () => false,
    );

  /** Sends the message again. `sentText` has the engine's format, with attachment tags. */
  async function resend({ id }: Message, sentText: string): Promise<boolean> {
    const { selection } = core.get();
    const text = sentText.trim();
    if (!selection || text === '') return false;
    const { botId, threadId } = selection;
    const sessionCore = context.getSessionCore();
    const sendId = newUuid();
    const outcome = await editMessageSeq65(api, botId, threadId, id, text, sendId);
    if (!outcome.ok) {
      if (outcome.unsupported) return sendNew(text, sendId, selection);
      return refuse(outcome, 'Не удалось изменить сообщение. Попробуйте ещё раз.');
    }
    const { message } = outcome;
    if (message) {
      sessionCore.set((state) => ({
        ...mergeIntoThread(state, threadId, [message]),
        activeLeafByThread: put(state.activeLeafByThread, threadId, message.id),
      }));
    }
    void context.actions.loadThread(botId, threadId);
    return true;
  }

  async function openFork(botId: string, threadId: string, fromId?: string): Promise<void> {
    await context.actions.refreshBots().catch(() => {});
    // If the user has opened another thread meanwhile, that thread stays open.
    const isStillOpen = !fromId || core.get().selection?.threadId === fromId;
    if (isStillOpen) context.actions.selectThread(botId, threadId);
    notify('Диалог ответвлён');
  }

  /** For engines that cannot fork: creates a thread that starts with a quote of the message. */
  async function forkWithQuote(botId: string, message: Message): Promise<boolean> {
    const threadId = await createThread(api, botId, translate('Ветка диалога')).catch(() => null);
    if (!threadId) {
      notify('Не удалось ответвить диалог. Попробуйте ещё раз.');
      return false;
    }
    await openFork(botId, threadId);
    // The composer of the new thread has to render before it can be filled.
    await pause(50);
    emitPageEvent('tolva:suggest-prompt', `${quoteForFork(message.text)}\n\n`);
    return true;
  }

  return {
    editAndResendSeq65(message: Message, text: string): Promise<boolean> {
      const sent = message.rawText ?? message.text;
      return resend(message, text === message.text ? sent : restoreAttachmentTags(sent, text));
    },

    regenerateSeq65: (message: Message): Promise<boolean> =>
      resend(message, message.rawText ?? message.text),

    async switchBranchSeq65(messageId: string): Promise<boolean> {
      const { selection, threadsSeq70, activeLeafByThread } = core.get();
      if (!selection) return false;
      const { botId, threadId } = selection;
      const before = activeLeafByThread[threadId] ?? null;
      const leaf = latestBranchLeaf(threadsSeq70[threadId] ?? [], messageId);
      setLeaf(threadId, leaf);
      switchingThreads.set(threadId, leaf);
      const outcome = await switchBranchSeq65(api, botId, threadId, messageId);
      if (switchingThreads.get(threadId) === leaf) switchingThreads.delete(threadId);
      // By now the user may have chosen another version, or written in this one.
      const isStillChosen = core.get().activeLeafByThread[threadId] === leaf;
      if (outcome.ok) {
        if (outcome.activeLeafId && isStillChosen) setLeaf(threadId, outcome.activeLeafId);
        return true;
      }
      // Some engines cannot store the choice. It then applies to this page only.
      if (outcome.unsupported) return true;
      // Returns to the previous version. The bot would otherwise continue from another version
      // than the one on the screen.
      if (isStillChosen) setLeaf(threadId, before);
      // The previous version may itself have been refused, or replaced on another device.
      if (outcome.busy) void context.actions.loadThread(botId, threadId);
      return refuse(outcome, 'Не удалось переключить версию. Попробуйте ещё раз.');
    },

    async forkFromMessageSeq65(message: Message): Promise<boolean> {
      const { selection } = core.get();
      if (!selection) return false;
      const { botId, threadId } = selection;
      const outcome = await forkFromMessageSeq65(api, botId, threadId, message.id);
      if (outcome.ok && outcome.threadId) {
        await openFork(outcome.botId ?? botId, outcome.threadId, threadId);
        return true;
      }
      if (!outcome.ok && outcome.busy) return refuse(outcome, '');
      return forkWithQuote(botId, message);
    },

    async continueStoppedSeq65(): Promise<boolean> {
      const { selection } = core.get();
      if (!selection) return false;
      const sessionCore = context.getSessionCore();
      const prompt = translate('Продолжи с того места, где остановился.');
      const isSent = await sendNew(prompt, newUuid(), selection);
      if (isSent) sessionCore.set((state) => markContinued(state, selection.threadId));
      return isSent;
    },
  };
}
