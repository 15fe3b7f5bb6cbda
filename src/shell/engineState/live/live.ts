import type { Message, RuntimeEvent, StreamFrame } from '../../../engine/records/types';
import type { EventStreamHandlers } from '../../../engine/stream/openEventStream';
import type { InnerContext } from '../context';
import { put } from '../maps';
import { createRecentSet } from '../recentSet';
import { markScreenMessageSeen } from '../screen/seenScreens';
import { draftKey, dropDelivered } from '../sending/drafts';
import { refreshCore, takeEngineQueues } from '../threads/botList';
import { botOfThread, keepOpened } from '../threads/bots';
import { isDefaultThread, replaceBot } from '../threads/replaceBot';
import { mergeIntoThread } from '../threads/threadCache';
import { keepDrafts } from './keepStopped';
import {
  applyRuntimeEvent,
  endsTurn,
  isAnswerPiece,
  isPiece,
  type LiveState,
} from './runtimeEvents';

type MessageFrame = Extract<StreamFrame, { type: 'message' }>;

const asksForSomething = ({ card, widget, secret, signIn }: Message): boolean =>
  Boolean(card ?? widget ?? secret ?? signIn);

/** Applies what the engine's event stream tells, in the order in which it comes. */
export function createLiveFeed(context: InnerContext) {
  const { core, pieces, stopping, torn } = context;
  const seenEvents = createRecentSet(4096);
  /** Threads whose reload is under way; true when it has to run once more. */
  const reloads = new Map<string, boolean>();

  context.applyPieces = (events) =>
    core.set((state) => {
      let live: LiveState = state;
      for (const event of events) {
        live = { ...live, ...applyRuntimeEvent(live, event, context.now()) };
      }
      return live;
    });

  /** Pieces that wait for the next frame come before whatever follows them. */
  function flushThread(threadId: string): void {
    if (pieces.holds(threadId)) pieces.flush();
  }

  /** The message and the end of its draft are one change, so that nothing jumps or flickers. */
  function takeMessage(threadId: string, message: Message): void {
    if (message.kind === 'screen') markScreenMessageSeen(message.id);
    core.set((state) => {
      const drafts = state.streamsSeq70[threadId];
      const left = drafts && message.role === 'bot' ? dropDelivered(drafts, message) : drafts;
      return {
        ...mergeIntoThread(state, threadId, [message]),
        ...(left && { streamsSeq70: put(state.streamsSeq70, threadId, left) }),
      };
    });
  }

  /** A burst of changes costs one load that runs and one after it. */
  async function reloadThread(threadId: string): Promise<void> {
    const { allBots, selection, threadsSeq70 } = core.get();
    const botId =
      botOfThread(allBots, threadId)?.id ??
      (selection?.threadId === threadId ? selection.botId : undefined);
    // What nobody has opened is read when it is opened.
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

  const noteInboxChange = () =>
    core.set(({ inboxChanges }) => ({ inboxChanges: inboxChanges + 1 }));

  function takeMessageFrame({ threadId, message, patch, reread }: MessageFrame): void {
    const known = core.get().threadsSeq70[threadId]?.find(({ id }) => id === message.id);
    if (reread) {
      void reloadThread(threadId);
    } else {
      if (patch) for (const changes of context.changesDuringPages) changes.set(message.id, message);
      // A change of what is not shown yet would stand here without its neighbours.
      if (!patch || known) {
        flushThread(threadId);
        takeMessage(threadId, message);
      }
    }
    // The inbox knows of an answer; how the card words it is no news there.
    if (asksForSomething(message) && !known?.card?.answered) {
      noteInboxChange();
    }
  }

  function takeEvent(event: RuntimeEvent): void {
    const { threadId } = event;
    if (!seenEvents.add(event.eventId)) return;
    if (isPiece(event)) {
      const drafts = core.get().streamsSeq70[threadId];
      const isFirst =
        isAnswerPiece(event) && !drafts?.some((draft) => draft.key === draftKey(event));
      pieces.add(event);
      // The first words show at once, also when a running turn is told again after a reload.
      if (isFirst) pieces.flush();
      return;
    }
    flushThread(threadId);
    const hasEnded = endsTurn(event);
    // Stopped here or on another device.
    const isStopped = hasEnded && (stopping.has(threadId) || event.status === 'cancelled');
    core.set((state) => ({
      ...(isStopped && keepDrafts(state, threadId, context.now())),
      ...applyRuntimeEvent(state, event, context.now()),
    }));
    if (!hasEnded && event.type !== 'turn.started') return;
    stopping.delete(threadId);
    for (const turns of context.turnsDuringLists) turns.set(threadId, !hasEnded);
  }

  function applyLiveFrame(frame: StreamFrame): void {
    switch (frame.type) {
      case 'message':
        takeMessageFrame(frame);
        break;
      case 'bot':
        core.set(({ allBots, liveBusySeq70 }) => ({
          allBots: keepOpened(
            allBots,
            replaceBot(allBots, frame.bot, frame.tasksPartial),
            context.opened,
          ),
          liveBusySeq70: put(liveBusySeq70, frame.bot.threadId, frame.bot.busy),
        }));
        break;
      case 'routine':
        core.set(({ routines }) => ({
          routines: [...routines.filter(({ id }) => id !== frame.routine.id), frame.routine],
        }));
        break;
      case 'routine.deleted':
        core.set(({ routines }) => ({
          routines: routines.filter(({ id }) => id !== frame.routineId),
        }));
        break;
      case 'routine.run':
        core.set(({ runs }) => ({
          runs: [frame.run, ...runs.filter(({ id }) => id !== frame.run.id)],
        }));
        break;
      case 'queued':
        context.queuesTold += 1;
        core.set((state) => ({
          engineQueues: takeEngineQueues(state, state.allBots, frame.queues),
        }));
        break;
      case 'inbox':
        noteInboxChange();
        break;
      case 'runtime':
        takeEvent(frame.event);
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
      // A stream that is refused does not say why: the session may have ended.
      if (liveRetry > 1) void context.actions.checkSession();
    },
    onSession(id) {
      const { session } = core.get();
      const own = session?.kind === 'session' ? session.id : null;
      // Somebody has signed in with this browser, in another tab.
      if (id !== own) void context.actions.checkSession();
    },
    onFrame: applyLiveFrame,
    async onSnapshotRequired() {
      if (!(await refreshCore(context))) return false;
      const { allBots, selection, threadsSeq70 } = core.get();
      // The other threads may lack messages from while the stream was cut.
      for (const threadId of Object.keys(threadsSeq70)) {
        const isFresh = allBots.some((bot) => bot.threadId === threadId);
        if (!isFresh && threadId !== selection?.threadId) torn.add(threadId);
      }
      return selection ? context.actions.loadThread(selection.botId, selection.threadId) : true;
    },
    isDefaultThread: (threadId) => isDefaultThread(core.get().allBots, threadId),
  };

  return { handlers, applyLiveFrame };
}
