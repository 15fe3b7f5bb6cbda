/*
 * Ties side effects to the core state: the phase of the session decides about the event stream and
 * the search for a lost engine, the selection decides which thread loads, and the local queue runs
 * when something it depends on changes. Each follower returns a function that undoes what it set
 * up, and `startLifecycle` collects them into one. The stream owner comes from outside, so its
 * `reconnect` can also be used elsewhere.
 */
import type { EventStreamHandle } from '../../engine/stream/openEventStream';
import { isArchivedBot, mainSelectionOf, nextVisibleBot } from './bots';
import type { InnerContext } from './context';
import { keepOfflineContext, keepReasoning, keepStoppedAnswers } from './keepOnDevice';
import type { createLiveFeed } from './live';
import type { LocalQueue } from './localQueue';
import { isSignedIn } from './sessionRules';
import type { EngineCore } from './types';
import { watch } from './watch';

const OFFLINE_CHECK_MS = 15_000;

/**
 * Runs in list order. An error in one function would keep the later ones from running.
 */
const endAll = (ends: (() => void)[]): void => {
  for (const end of ends) end();
};

/** The event stream, open as long as the workspace is connected. */
export function createStreamOwner(context: InnerContext) {
  // At most one handle is held; null means closed.
  let stream: EventStreamHandle | null = null;
  return {
    open(handlers: ReturnType<typeof createLiveFeed>['handlers']): void {
      // While a stream is open, a further call keeps it, and the new handlers are ignored.
      stream ??= context.outside.openStream(handlers);
    },
    close(): void {
      // Clearing the variable first makes a repeated close harmless, also when it happens while
      // the handle is being closed.
      const last = stream;
      stream = null;
      last?.();
    },
    reconnect: () => stream?.reconnect(),
  };
}

/** Looks for the engine until it is back. */
function watchForEngine({ actions, outside }: InnerContext): () => void {
  // A device without a network skips the check, so the timer costs no request then.
  const check = () => {
    if (!outside.isDeviceOffline()) void actions.checkSession();
  };
  const onVisibility = () => {
    if (document.visibilityState === 'visible') check();
  };
  // The timer finds an engine that comes back by itself; the two events below save waiting up to
  // 15 seconds when the network or the person returns.
  const timer = setInterval(check, OFFLINE_CHECK_MS);
  window.addEventListener('online', check);
  document.addEventListener('visibilitychange', onVisibility);
  return () => {
    // All three must go, or checks would continue after the offline phase.
    clearInterval(timer);
    window.removeEventListener('online', check);
    document.removeEventListener('visibilitychange', onVisibility);
  };
}

/** What each phase of the session starts and ends. */
function followPhase(
  context: InnerContext,
  stream: ReturnType<typeof createStreamOwner>,
  handlers: ReturnType<typeof createLiveFeed>['handlers'],
): () => void {
  const { core, actions, outside } = context;
  let endOfflineWatch: (() => void) | null = null;
  // Tells a sign-out from a first visit. Going from connected to pairing clears the pending
  // invite, but a page that begins in pairing keeps it.
  let wasSignedIn = false;

  function enter({ authPhase }: EngineCore): void {
    if (isSignedIn(authPhase)) wasSignedIn = true;
    // What belongs to another phase ends before the new phase starts anything.
    if (authPhase !== 'connected') stream.close();
    if (authPhase !== 'offline') {
      endOfflineWatch?.();
      endOfflineWatch = null;
    }
    if (authPhase === 'connected') {
      // Neither this load nor the stream waits for the other: the stream opens while the refresh
      // is still running.
      void actions.refreshAll();
      stream.open(handlers);
    } else if (authPhase === 'offline') {
      // A repeated offline phase keeps the running watch, so timers and listeners do not pile up.
      endOfflineWatch ??= watchForEngine(context);
    } else if (authPhase === 'pairing' && wasSignedIn) {
      // Reset so that the invite is cleared once for each time somebody was signed in.
      wasSignedIn = false;
      outside.clearPendingInvite();
    }
  }

  const end = watch(core, ['authPhase'], enter);
  // Applies the phase that already holds, since it may not change for a long time.
  enter(core.get());
  return () => {
    // The watch ends first, so that no phase change can reopen the stream after it is closed.
    end();
    stream.close();
    endOfflineWatch?.();
  };
}

/** Loads the thread that was opened, and leaves a bot that was archived. */
function followSelection({ core, actions }: InnerContext): () => void {
  const ends = [
    watch(core, ['selection'], ({ selection }) => {
      if (selection) void actions.loadThread(selection.botId, selection.threadId);
    }),
    watch(core, ['allBots', 'selection'], ({ allBots, selection }) => {
      const bot = allBots.find((other) => other.id === selection?.botId);
      // Null when the selected bot is unknown or not archived, or when no other bot can be shown;
      // the selection then stays as it is.
      const next = bot && isArchivedBot(bot) ? nextVisibleBot(allBots, bot.id) : null;
      if (!next) return;
      const { botId, threadId } = mainSelectionOf(next);
      actions.selectThread(botId, threadId);
    }),
  ];
  return () => endAll(ends);
}

function followLocalQueue({ core }: InnerContext, queue: LocalQueue): () => void {
  const ends = [
    watch(core, ['localQueue'], queue.save),
    watch(core, ['authPhase', 'liveBusySeq70', 'localQueue', 'allBots', 'sending'], queue.run),
  ];
  // The watches are in place before the queue starts.
  queue.start();
  return () => {
    endAll(ends);
    queue.stop();
  };
}

/** Everything that happens by itself. The result ends all of it. */
export function startLifecycle(
  context: InnerContext,
  stream: ReturnType<typeof createStreamOwner>,
  handlers: ReturnType<typeof createLiveFeed>['handlers'],
  queue: LocalQueue,
): () => void {
  // The order counts: what was known is stored before a phase begins to replace it.
  const ends = [
    keepOfflineContext(context),
    followSelection(context),
    followPhase(context, stream, handlers),
    keepReasoning(context),
    keepStoppedAnswers(context),
    followLocalQueue(context, queue),
  ];
  return () => endAll(ends);
}
