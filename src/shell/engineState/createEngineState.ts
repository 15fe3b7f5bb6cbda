import { isLoopbackHost } from '../../engine/hosts';
import { createContext } from './context';
import { createDerive } from './derived';
import { createLaterState } from './later';
import { reasoningKey } from './live/reasoning';
import { browserOutside, type EngineOutside, type LaterOutside } from './outside';
import { createRefreshAction } from './refreshAll';
import { startLifecycle } from './session/lifecycle';
import { createSession } from './session/session';
import { createBotListActions } from './threads/botList';
import { createThreadActions } from './threads/threads';
import type { EngineActions, EngineCore, EngineState, EngineValues } from './types';

/** The engine state with the two verbs of its owner. */
export interface OwnedEngineState extends EngineState {
  start(): void;
  stop(): void;
}

export function createEngineState(
  replaced: Partial<EngineOutside & LaterOutside> = {},
): OwnedEngineState {
  const context = createContext({ ...browserOutside, ...replaced }, (path) =>
    session.onAuthLost(path),
  );
  const { api, core } = context;
  const session = createSession(context);
  const later = createLaterState(context, session.signOut);

  const actions: EngineActions = {
    ...session.actions,
    ...createRefreshAction(context, later.reconnectStream),
    ...createBotListActions(context),
    ...createThreadActions(context),
    ...later.actions,
    clearSendError: () => core.set({ sendError: null, sendErrorRaw: null }),
    setNotice: (notice) => core.set({ notice }),
    reasoningForSeq65: (threadId, turnId) =>
      (turnId && core.get().reasoningStore[reasoningKey(threadId, turnId)]) || null,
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
      end = startLifecycle(context, later);
      void session.actions.checkSession();
    },
    stop() {
      end?.();
      end = null;
      session.stop();
    },
  };
}
