import type { InnerContext } from '../context';
import type { LaterState } from '../later';
import { keepOpenThread } from '../offline/keepOnDevice';
import { isArchivedBot, mainSelectionOf, nextVisibleBot } from '../threads/bots';
import type { EngineCore } from '../types';
import { endAll, watch } from '../watch';
import { isSignedIn } from './sessionRules';

const OFFLINE_CHECK_MS = 15_000;

/** Looks for the engine until it is back. */
function watchForEngine({ actions, outside }: InnerContext): () => void {
  const check = () => {
    if (!outside.isDeviceOffline()) void actions.checkSession();
  };
  const onVisibility = () => {
    if (document.visibilityState === 'visible') check();
  };
  const timer = setInterval(check, OFFLINE_CHECK_MS);
  window.addEventListener('online', check);
  document.addEventListener('visibilitychange', onVisibility);
  return () => {
    clearInterval(timer);
    window.removeEventListener('online', check);
    document.removeEventListener('visibilitychange', onVisibility);
  };
}

/** What each phase of the session starts and ends. */
function followPhase(context: InnerContext): () => void {
  const { core, actions, outside } = context;
  let endOfflineWatch: (() => void) | null = null;
  let wasSignedIn = false;

  function enter({ authPhase }: EngineCore): void {
    if (isSignedIn(authPhase)) wasSignedIn = true;
    if (authPhase !== 'offline') {
      endOfflineWatch?.();
      endOfflineWatch = null;
    }
    if (authPhase === 'connected') {
      void actions.refreshAll();
    } else if (authPhase === 'offline') {
      endOfflineWatch ??= watchForEngine(context);
    } else if (authPhase === 'pairing' && wasSignedIn) {
      wasSignedIn = false;
      outside.clearPendingInvite();
    }
  }

  const end = watch(core, ['authPhase'], enter);
  enter(core.get());
  return () => {
    end();
    endOfflineWatch?.();
  };
}

/** Loads the thread that was opened, and leaves a bot that was archived. */
function followSelection({ core, actions }: InnerContext): () => void {
  const ends = [
    watch(core, ['selection'], ({ selection }, before) => {
      if (!selection || selection.threadId === before.selection?.threadId) return;
      void actions.loadThread(selection.botId, selection.threadId);
    }),
    watch(core, ['allBots', 'selection'], ({ allBots, selection }) => {
      const bot = allBots.find((other) => other.id === selection?.botId);
      const next = bot && isArchivedBot(bot) ? nextVisibleBot(allBots, bot.id) : null;
      if (!next) return;
      const { botId, threadId } = mainSelectionOf(next);
      actions.selectThread(botId, threadId);
    }),
  ];
  return () => endAll(ends);
}

/** Everything that happens by itself. The result ends all of it. */
export function startLifecycle(context: InnerContext, later: LaterState): () => void {
  const ends = [
    followSelection(context),
    followPhase(context),
    keepOpenThread(context),
    later.start(),
  ];
  return () => endAll(ends);
}
