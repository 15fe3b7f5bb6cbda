/*
 * Gives the rest of the program a complete set of actions while their code is still to be loaded.
 * One lazy part holds the deferred state, and the actions, the reconnect and the start all go
 * through it, so they reach the same instance. The context and `signOut` are kept until that
 * instance is created.
 */
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { callLazily, createLazyPart, type LazyMethods } from '../../engine/loading/lazyPart';
import { loadOnce } from '../../engine/loading/loadOnce';
import type { InnerContext } from './context';
import type { DeferredEngineState } from './deferredEngineState';

export type LazyActions = DeferredEngineState['actions'];

/**
 * The actions whose code loads after the first screen. The type makes sure that none is missing.
 */
const lazyActionNames: { [Name in keyof LazyActions]: 1 } = {
  sendMessage: 1,
  queueMessage579: 1,
  steer579: 1,
  unqueue579: 1,
  stopTurn586: 1,
  editAndResendSeq65: 1,
  regenerateSeq65: 1,
  switchBranchSeq65: 1,
  forkFromMessageSeq65: 1,
  continueStoppedSeq65: 1,
  saveSurface: 1,
  saveApproval: 1,
  saveModel: 1,
  saveAppearance: 1,
  archiveBot676: 1,
  restoreBot676: 1,
  deleteBotPermanently677: 1,
  toggleRoutine: 1,
  runRoutine: 1,
  refreshSurfaceStatus: 1,
  loadSection: 1,
  refreshInstances: 1,
  openSearchResult: 1,
  logout: 1,
  cloudLogout: 1,
};

/**
 * The module is wrapped once at module level, so the exported loader and each lazy state share one
 * wrapper.
 */
const deferredModule = loadOnce(() => import('./deferredEngineState'));
export const loadDeferredEngineState = deferredModule.load;

export type LazyEngineState = ReturnType<typeof createLazyEngineState>;

/** A proxy for the deferred part of the engine state, which loads after the first screen. */
export function createLazyEngineState(context: InnerContext, signOut: () => void) {
  const part = createLazyPart(deferredModule, ({ createDeferredEngineState }) =>
    createDeferredEngineState(context, signOut),
  );
  // The action is looked up by name only when the loaded state is at hand. A name that the state
  // lacks gives undefined instead of an error, which is why the typed list above matters.
  const createLazyAction =
    (name: string) =>
    (...args: unknown[]) =>
      callLazily(part, ({ actions }) =>
        (actions as Record<string, (...args: unknown[]) => unknown>)[name]?.(...args),
      );

  return {
    actions: Object.fromEntries(
      Object.keys(lazyActionNames).map((name) => [name, createLazyAction(name)]),
    ) as unknown as LazyMethods<LazyActions>,

    // Before the deferred state is there, this does nothing and returns undefined.
    reconnectStream: () => part.find()?.reconnectStream(),

    // A loaded state starts at once and returns its end function. Otherwise the load and the start
    // are left to `startAfterFirstScreen`, whose result is returned instead.
    start: () =>
      part.find()?.start() ?? startAfterFirstScreen(async () => (await part.load()).start()),
  };
}
