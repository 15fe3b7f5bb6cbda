import { createBotListActions } from './botList';
import { createContext } from './context';
import { createDerive } from './derived';
import { isLoopbackHost } from './hosts';
import { createStreamOwner, startLifecycle } from './lifecycle';
import { createLiveFeed } from './live';
import { createLocalQueue } from './localQueue';
import { createMessageActions } from './messageActions';
import { browserOutside, type EngineOutside } from './outside';
import { createQueueActions } from './queueActions';
import { reasoningKey } from './reasoning';
import { createSectionActions } from './sections';
import { createSendActions } from './sending';
import { createSession } from './session';
import { createSettingsActions } from './settingsActions';
import { createStopAction } from './stopTurn';
import { createThreadActions } from './threads';
import type { EngineActions, EngineCore, EngineState, EngineValues } from './types';

/** The engine state with the two verbs of its owner. */
export interface OwnedEngineState extends EngineState {
  start(): void;
  stop(): void;
}

export function createEngineState(replaced: Partial<EngineOutside> = {}): OwnedEngineState {
  const outside = { ...browserOutside, ...replaced };
  const context = createContext(outside, (path) => session.onAuthLost(path));
  const { api, core } = context;
  const taken = new Set<string>();
  const queue = createLocalQueue(context, taken);
  const session = createSession(context, queue.forget);
  const stream = createStreamOwner(context);
  const live = createLiveFeed(context);

  const actions: EngineActions = {
    ...session.actions,
    ...createSectionActions(context, stream.reconnect),
    ...createBotListActions(context),
    ...createThreadActions(context),
    ...createSendActions(context),
    ...createQueueActions(context, queue, taken),
    ...createStopAction(context),
    ...createMessageActions(context),
    ...createSettingsActions(context),
    setNotice: (notice) => core.set({ notice }),
    reasoningForSeq65: (threadId, turnId) =>
      (turnId && core.get().reasoningStore[reasoningKey(threadId, turnId)]) || null,
    createPairing: api.createPairing,
    cancelPairing: api.cancelPairing,
    readMemory: api.getMemory,
    tolvaSearch: api.tolvaSearch,
    tolvaSearchStats: api.tolvaSearchStats,
  };
  Object.assign(context.actions, actions);

  const derive = createDerive();
  let last: { core: EngineCore; values: EngineValues } | undefined;
  let end: (() => void) | null = null;

  return {
    ...actions,
    api,
    loopbackEngine: isLoopbackHost(),
    get() {
      const state = core.get();
      if (last?.core !== state) last = { core: state, values: { ...state, ...derive(state) } };
      return last.values;
    },
    subscribe: core.subscribe,
    start() {
      if (end) return;
      end = startLifecycle(context, stream, live.handlers, queue);
      void session.actions.checkSession();
    },
    stop() {
      end?.();
      end = null;
      session.stop();
    },
  };
}
