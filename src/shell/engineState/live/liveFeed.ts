import { emitPageEvent } from '../../../engine/pageEvents';
import type { Message, RuntimeEvent, StreamFrame } from '../../../engine/records/types';
import type { EventStreamHandlers } from '../../../engine/stream/openEventStream';
import type { InnerContext } from '../context';
import { put } from '../maps';
import { createRecentSet } from '../recentSet';
import { markScreenMessageSeen } from '../screen/seenScreens';
import { mergeEngineQueues, refreshCore } from '../threads/botList';
import { findBotByThread, keepOpenedThreads } from '../threads/bots';
import { isDefaultThread, replaceBot } from '../threads/replaceBot';
import { mergeIntoThread } from '../threads/threadCache';
import { applyRoutineFrame } from './applyRoutineFrame';
import {
  applyRuntimeEvent,
  draftKey,
  endsTurn,
  isAnswerDelta,
  isDelta,
  type LiveState,
  removeDeliveredDrafts,
} from './runtimeEvents';
import { saveStoppedDrafts } from './saveStoppedAnswers';

type MessageFrame = Extract<StreamFrame, { type: 'message' }>;

const needsUserInput = ({ card, widget, secret, signIn }: Message): boolean =>
  Boolean(card ?? widget ?? secret ?? signIn);

/** Applies the events of the engine's event stream in the order in which they arrive. */
export function createLiveFeed(context: InnerContext) {
  const { core, deltaBuffer, stoppingThreads, threadsWithGaps } = context;
  const seenEvents = createRecentSet(4096);
  /** Threads that are being reloaded. The value is true if another reload has to follow. */
  const reloads = new Map<string, boolean>();

  context.applyDeltas = (events) =>
    core.set((state) => {
      let live: LiveState = state;
      for (const event of events) {
        live = { ...live, ...applyRuntimeEvent(live, event, context.now()) };
      }
      return live;
    });

  /**
   * Applies the buffered text of a thread. This has to happen before the next event of the thread
   * is applied.
   */
  function flushThread(threadId: string): void {
    if (deltaBuffer.hasThread(threadId)) deltaBuffer.flush();
  }

  /**
   * Adds the message and removes its draft in a single change, so that nothing jumps or flickers.
   */
  function addMessage(threadId: string, message: Message): void {
    if (message.kind === 'screen') markScreenMessageSeen(message.id);
    core.set((state) => {
      const drafts = state.streamsSeq70[threadId];
      const left =
        drafts && message.role === 'bot' ? removeDeliveredDrafts(drafts, message) : drafts;
      return {
        ...mergeIntoThread(state, threadId, [message]),
        ...(left && { streamsSeq70: put(state.streamsSeq70, threadId, left) }),
      };
    });
  }

  /**
   * Loads a thread again. Changes that arrive during a reload cause only one more reload
   * afterwards.
   */
  async function reloadThread(threadId: string): Promise<void> {
    const { allBots, selection, threadsSeq70 } = core.get();
    const botId =
      findBotByThread(allBots, threadId)?.id ??
      (selection?.threadId === threadId ? selection.botId : undefined);
    // Only threads that were opened before are loaded again. All others load when they are
    // opened.
    if (!botId || !threadsSeq70[threadId]) return;
    if (reloads.has(threadId)) {
      reloads.set(threadId, true);
      return;
    }
    do {
      reloads.set(threadId, false);
      await context.actions.loadThread(botId, threadId);
    } while (reloads.get(threadId));
    reloads.delete(threadId);
  }

  const countInboxChange = () =>
    core.set(({ inboxChanges }) => ({ inboxChanges: inboxChanges + 1 }));

  function applyMessageFrame({ threadId, message, patch, reread }: MessageFrame): void {
    const known = core.get().threadsSeq70[threadId]?.find(({ id }) => id === message.id);
    if (reread) {
      void reloadThread(threadId);
    } else {
      if (patch)
        for (const changes of context.changesDuringPageLoads) changes.set(message.id, message);
      // Ignores changes to messages that are not loaded. They would appear without the messages
      // around them.
      if (!patch || known) {
        flushThread(threadId);
        addMessage(threadId, message);
      }
    }
    if (message.runThreadId && !patch) emitPageEvent('tolva:reminder', { threadId, message });
    // If the user has already responded to the card, a new text on it does not change the inbox.
    if (needsUserInput(message) && !known?.card?.answered) {
      countInboxChange();
    }
  }

  function applyEvent(event: RuntimeEvent): void {
    const { threadId } = event;
    if (!seenEvents.add(event.eventId)) return;
    if (isDelta(event)) {
      const drafts = core.get().streamsSeq70[threadId];
      const isFirst =
        isAnswerDelta(event) && !drafts?.some((draft) => draft.key === draftKey(event));
      deltaBuffer.add(event);
      // The first words of an answer show immediately, also when the engine repeats a running
      // turn after a reload.
      if (isFirst) deltaBuffer.flush();
      return;
    }
    flushThread(threadId);
    const hasEnded = endsTurn(event);
    // The user has stopped the turn here or on another device.
    const isStopped = hasEnded && (stoppingThreads.has(threadId) || event.status === 'cancelled');
    core.set((state) => ({
      ...(isStopped && saveStoppedDrafts(state, threadId, context.now())),
      ...applyRuntimeEvent(state, event, context.now()),
    }));
    if (!hasEnded && event.type !== 'turn.started') return;
    stoppingThreads.delete(threadId);
    for (const { turns } of context.changesDuringBotLoads) turns.set(threadId, !hasEnded);
  }

  function applyLiveFrame(frame: StreamFrame): void {
    switch (frame.type) {
      case 'message':
        applyMessageFrame(frame);
        break;
      case 'bot':
        for (const { bots } of context.changesDuringBotLoads) bots.push(frame);
        core.set(({ allBots, liveBusySeq70 }) => ({
          allBots: keepOpenedThreads(
            allBots,
            replaceBot(allBots, frame.bot, frame.tasksPartial),
            context.recentThreads,
          ),
          liveBusySeq70: put(liveBusySeq70, frame.bot.threadId, frame.bot.busy),
        }));
        break;
      case 'routine':
      case 'routine.deleted':
      case 'routine.run':
        for (const frames of context.changesDuringRoutineLoads) frames.push(frame);
        core.set((state) => applyRoutineFrame(state, frame));
        break;
      case 'queued':
        context.engineQueueUpdates += 1;
        for (const changes of context.changesDuringBotLoads) changes.queues = frame.queues;
        core.set((state) => ({
          engineQueues: mergeEngineQueues(state, state.allBots, frame.queues),
        }));
        break;
      case 'inbox':
        countInboxChange();
        break;
      case 'runtime':
        applyEvent(frame.event);
        break;
      case 'other':
        if (['devices', 'instances', 'codesToPassOn'].includes(frame.kind)) {
          void context.actions.loadSection(frame.kind);
        }
        break;
    }
  }

  const handlers: EventStreamHandlers = {
    onPhase: (livePhase) => core.set({ livePhase }),
    onRetry(liveRetry) {
      core.set({ liveRetry });
      // The browser does not say why the event stream was rejected. The session may have ended.
      if (liveRetry > 1) void context.actions.checkSession();
    },
    onSession(id) {
      const { session } = core.get();
      const own = session?.kind === 'session' ? session.id : null;
      // The browser uses another session after a sign-in in another tab.
      if (id !== own) void context.actions.checkSession();
    },
    onFrame: applyLiveFrame,
    async onSnapshotRequired() {
      // The conversation does not wait for these.
      void context.actions.loadSection('instances');
      void context.actions.loadSection('devices');
      countInboxChange();
      if (!(await refreshCore(context))) return false;
      const { allBots, selection, threadsSeq70 } = core.get();
      // The other threads may lack messages that were sent while the stream was interrupted.
      for (const threadId of Object.keys(threadsSeq70)) {
        const isFresh = allBots.some((bot) => bot.threadId === threadId);
        if (!isFresh && threadId !== selection?.threadId) threadsWithGaps.add(threadId);
      }
      return selection ? context.actions.loadThread(selection.botId, selection.threadId) : true;
    },
    isDefaultThread: (threadId) => isDefaultThread(core.get().allBots, threadId),
  };

  return { handlers, applyLiveFrame };
}
