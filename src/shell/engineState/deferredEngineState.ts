/*
 * Combines the actions that can load late with the event stream and the local follow-up queue.
 * Stream events go to the handlers of the live feed, which work on the shared context. The
 * watchers then react to changes in the core by opening or closing the stream and by saving or
 * running the queue. The function that start returns undoes all of this.
 */
import { onUserSignOut } from '../../engine/pageEvents';
import { cloudLogoutRequest } from '../../engine/signIn';
import { type EventStreamHandle, openEventStream } from '../../engine/stream/openEventStream';
import type { InnerContext } from './context';
import { createLiveFeed } from './live/liveFeed';
import { createStopAction } from './live/stopTurn';
import { createMessageActions } from './messages/messageActions';
import { autosaveReasoning, autosaveStoppedAnswers } from './offline/autosaveAnswers';
import { autosaveOfflineContext } from './offline/offlineContext';
import { createSurfaceStatusAction } from './screen/surfaceStatus';
import { createSearchAction } from './searchAction';
import { createLocalQueue } from './sending/localQueue';
import { createQueueActions } from './sending/queueActions';
import { createSendActions } from './sending/sendActions';
import { recoverOnSignIn } from './session/recoverPersonalData';
import { createSignOutActions } from './session/signOutActions';
import { createSettingsActions } from './settingsActions';
import { loadSelectedThread } from './threads/addMissingThreads';
import { createSectionActions } from './threads/sectionActions';
import { runCleanups, watch } from './watch';

export { addMissingThreads } from './threads/addMissingThreads';

export type DeferredEngineState = ReturnType<typeof createDeferredEngineState>;

/**
 * The part of the engine state that loads after the first screen: most actions, the event stream
 * and the follow-up queue.
 */
export function createDeferredEngineState(context: InnerContext, signOut: () => void) {
  const { core, environment } = context;
  // Shared by the queue and its actions, so both must receive this same set.
  const claimedIds = new Set<string>();
  const queue = createLocalQueue(context, claimedIds);
  const { handlers } = createLiveFeed(context);
  const openStream = environment.openStream ?? openEventStream;
  let stream: EventStreamHandle | null = null;

  /** Keeps the event stream open while the workspace is connected. */
  function updateStream(): void {
    if (core.get().authPhase === 'connected') {
      // Opens a stream only if there is none, so repeated calls while connected keep the current
      // one.
      stream ??= openStream(handlers);
    } else {
      closeStream();
    }
  }

  function closeStream(): void {
    // Clears the variable before closing, so that a call made during the close finds no stream and
    // does not close it twice.
    const last = stream;
    stream = null;
    last?.();
  }

  return {
    actions: {
      ...createSendActions(context),
      ...createQueueActions(context, queue, claimedIds),
      ...createStopAction(context),
      ...createMessageActions(context),
      ...createSettingsActions(context),
      ...createSurfaceStatusAction(context),
      ...createSectionActions(context),
      ...createSearchAction(context),
      ...createSignOutActions(
        context,
        environment.cloudLogout ?? (() => cloudLogoutRequest()),
        signOut,
      ),
    },

    reconnectStream: () => stream?.reconnect(),

    start(): () => void {
      // Building this list already starts the savers and watchers. The last entries stop the queue
      // and close the stream.
      const cleanups = [
        autosaveOfflineContext(context),
        loadSelectedThread(context),
        autosaveReasoning(context),
        autosaveStoppedAnswers(context),
        recoverOnSignIn(context),
        watch(core, ['authPhase'], updateStream),
        watch(core, ['localQueue'], queue.save),
        watch(core, ['authPhase', 'liveBusySeq70', 'localQueue', 'allBots', 'sending'], queue.run),
        onUserSignOut(queue.clear),
        queue.stop,
        closeStream,
      ];
      // The workspace may be connected and the queue filled before this part has loaded. These
      // calls handle that existing state, since the watchers are there for changes.
      updateStream();
      queue.save();
      queue.start();
      return () => runCleanups(cleanups);
    },
  };
}
