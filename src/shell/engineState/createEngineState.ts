/*
 * Builds the engine state around one shared context and merges the actions of its parts into a
 * single object. Actions change the core store, subscribe reports those changes, and get adds the
 * derived values to the core. The lifecycle runs between start and stop, and a stopped state can
 * be started again.
 */
import { isLoopbackHost } from '../../engine/hosts';
import { createContext } from './context';
import { createDerive } from './derivedState';
import {
  browserEnvironment,
  type DeferredEnvironment,
  type EngineEnvironment,
} from './environment';
import { createLazyEngineState } from './lazyEngineState';
import { reasoningKey } from './live/reasoning';
import { createRefreshAction } from './refreshAll';
import { startLifecycle } from './session/lifecycle';
import { createSession } from './session/session';
import { createBotListActions, requestBotsEarly } from './threads/botList';
import { createThreadActions } from './threads/threadActions';
import type { EngineActions, EngineCore, EngineState, EngineValues } from './types';

/** The engine state with the methods that start and stop it. */
export interface OwnedEngineState extends EngineState {
  start(): void;
  stop(): void;
}

export function createEngineState(
  overrides: Partial<EngineEnvironment & DeferredEnvironment> = {},
): OwnedEngineState {
  // The callback uses session, which is created below. That works because it reads the variable
  // only when it is called, so createContext must not call it right away.
  const context = createContext({ ...browserEnvironment, ...overrides }, (path) =>
    session.onAuthLost(path),
  );
  const { api, core } = context;
  const session = createSession(context);
  const lazyState = createLazyEngineState(context, session.signOut);

  const actions: EngineActions = {
    ...session.actions,
    ...createRefreshAction(context, lazyState.reconnectStream),
    ...createBotListActions(context),
    ...createThreadActions(context),
    ...lazyState.actions,
    clearSendError: () => core.set({ sendError: null, sendErrorRaw: null }),
    setNotice: (notice) => core.set({ notice }),
    reasoningForSeq65: (threadId, turnId) =>
      (turnId && core.get().reasoningStore[reasoningKey(threadId, turnId)]) || null,
  };
  // Fills the existing object instead of replacing it, so that parts which already hold
  // context.actions see the methods too.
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
      // Returns the same object until the store holds another core, so readers can compare results
      // by identity.
      if (last?.core !== state) last = { core: state, values: { ...state, ...derive(state) } };
      return last.values;
    },
    subscribe: core.subscribe,
    start() {
      // A second start without a stop in between must not set up the lifecycle twice.
      if (end) return;
      end = startLifecycle(context, lazyState);
      void requestBotsEarly(context, session.actions.checkSession());
    },
    stop() {
      end?.();
      end = null;
      session.stop();
    },
  };
}
