/*
 * Reacts to changes in the core for as long as the engine state runs. Each watcher subscribes to a
 * few fields, calls actions or storage, and returns a function that undoes its own subscription. A
 * new selection is saved and its thread loaded, while the authentication phase decides between a
 * full refresh, polling and dropping a pending invite. startLifecycle starts them together and
 * joins their cleanups into one.
 */
import type { InnerContext } from '../context';
import type { LazyEngineState } from '../lazyEngineState';
import { getMainSelection, isArchivedBot, nextVisibleBot } from '../threads/bots';
import { saveOpenThread } from '../threads/openThreadStorage';
import type { EngineCore } from '../types';
import { runCleanups, watch } from '../watch';
import { isSignedIn } from './sessionRules';

function autosaveOpenThread({ core, environment }: InnerContext): () => void {
  return watch(core, ['selection'], ({ selection }) => {
    if (selection) saveOpenThread(selection, environment.tab);
  });
}

const OFFLINE_CHECK_MS = 15_000;

/** Checks the session repeatedly until the engine is reachable again. */
function pollForEngine({ actions, environment }: InnerContext): () => void {
  const check = () => {
    // A check is pointless while the device itself has no network; the online event then triggers
    // one without waiting for the timer.
    if (!environment.isDeviceOffline()) void actions.checkSession();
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

/** Starts and stops what depends on the authentication phase. */
function watchAuthPhase(context: InnerContext): () => void {
  const { core, actions, environment } = context;
  let endOfflineWatch: (() => void) | null = null;
  let wasSignedIn = false;

  function onPhaseChange({ authPhase }: EngineCore): void {
    // Remembers the sign-in, so that a later pairing phase is recognized as its end. When pairing
    // is the first phase, a pending invite is kept.
    if (isSignedIn(authPhase)) wasSignedIn = true;
    if (authPhase !== 'offline') {
      endOfflineWatch?.();
      // Cleared so that the next offline phase starts a new poll.
      endOfflineWatch = null;
    }
    if (authPhase === 'connected') {
      void actions.refreshAll();
    } else if (authPhase === 'offline') {
      // A repeated call in the offline phase keeps the running poll instead of adding a second
      // timer.
      endOfflineWatch ??= pollForEngine(context);
    } else if (authPhase === 'pairing' && wasSignedIn) {
      wasSignedIn = false;
      environment.clearPendingInvite();
    }
  }

  const end = watch(core, ['authPhase'], onPhaseChange);
  // Handles the phase that is already set, without waiting for a change.
  onPhaseChange(core.get());
  return () => {
    end();
    endOfflineWatch?.();
  };
}

/** Loads the selected thread, and selects another bot when the selected one is archived. */
function watchSelection({ core, actions }: InnerContext): () => void {
  const cleanups = [
    watch(core, ['selection'], ({ selection }, before) => {
      // A new selection object for the same thread does not load it again.
      if (!selection || selection.threadId === before.selection?.threadId) return;
      void actions.loadThread(selection.botId, selection.threadId);
    }),
    watch(core, ['allBots', 'selection'], ({ allBots, selection }) => {
      const bot = allBots.find((other) => other.id === selection?.botId);
      // If no other visible bot exists, next is null and the archived bot stays selected.
      const next = bot && isArchivedBot(bot) ? nextVisibleBot(allBots, bot.id) : null;
      if (!next) return;
      const { botId, threadId } = getMainSelection(next);
      actions.selectThread(botId, threadId);
    }),
  ];
  return () => runCleanups(cleanups);
}

/** Starts everything that the engine state does on its own. Returns a function that stops it. */
export function startLifecycle(context: InnerContext, lazyState: LazyEngineState): () => void {
  const cleanups = [
    watchSelection(context),
    watchAuthPhase(context),
    autosaveOpenThread(context),
    lazyState.start(),
  ];
  return () => runCleanups(cleanups);
}
