/*
 * Builds the actions of a conversation and the background work that goes with it, all on one
 * shared context. Creating it only wires things together; nothing is watched and no stream opens
 * until `start` runs, and the function that `start` returns ends all of it. After that, changes of
 * the core state drive the stream and the local queue.
 */
import { whenPersonLeaves } from '../../engine/pageEvents';
import { cloudLogoutRequest } from '../../engine/signIn';
import { type EventStreamHandle, openEventStream } from '../../engine/stream/openEventStream';
import type { InnerContext } from './context';
import { createLiveFeed } from './live/live';
import { createStopAction } from './live/stopTurn';
import { createMessageActions } from './messages/messageActions';
import { keepReasoning, keepStoppedAnswers } from './offline/keepAnswers';
import { keepOfflineContext } from './offline/keepOfflineContext';
import { createSurfaceStatusAction } from './screen/surfaceStatus';
import { createSearchAction } from './searchAction';
import { createLocalQueue } from './sending/localQueue';
import { createQueueActions } from './sending/queueActions';
import { createSendActions } from './sending/sending';
import { reclaimOnce } from './session/reclaim';
import { createSignOutActions } from './session/signOutActions';
import { createSettingsActions } from './settingsActions';
import { nameSelected } from './threads/addUnnamed';
import { createSectionActions } from './threads/sections';
import { endAll, watch } from './watch';

export { addUnnamed } from './threads/addUnnamed';

export type LaterHalf = ReturnType<typeof createLaterHalf>;

/** What the engine state does once there is a conversation: act, and follow what happens. */
export function createLaterHalf(context: InnerContext, signOut: () => void) {
  const { core, outside } = context;
  // The queue and the queue actions get this same set, so what one of them adds is seen by the
  // other. Two separate sets would break that.
  const taken = new Set<string>();
  const queue = createLocalQueue(context, taken);
  const { handlers } = createLiveFeed(context);
  // The context may bring its own way to open a stream; the real one is the fallback.
  const openStream = outside.openStream ?? openEventStream;
  let stream: EventStreamHandle | null = null;

  /** The event stream is open as long as the workspace is connected. */
  function followStream(): void {
    if (core.get().authPhase === 'connected') {
      // `authPhase` can be reported as connected more than once, and `??=` keeps the stream that
      // is open instead of opening a second one.
      stream ??= openStream(handlers);
    } else {
      closeStream();
    }
  }

  function closeStream(): void {
    // The variable is cleared before the handle is called, so a second call finds null and does
    // nothing, and a later connection can open a new stream.
    const last = stream;
    stream = null;
    last?.();
  }

  return {
    actions: {
      ...createSendActions(context),
      ...createQueueActions(context, queue, taken),
      ...createStopAction(context),
      ...createMessageActions(context),
      ...createSettingsActions(context),
      ...createSurfaceStatusAction(context),
      ...createSectionActions(context),
      ...createSearchAction(context),
      ...createSignOutActions(
        context,
        outside.cloudLogout ?? (() => cloudLogoutRequest()),
        signOut,
      ),
    },

    // Without an open stream there is nothing to reconnect, and the call has no effect.
    reconnectStream: () => stream?.reconnect(),

    start(): () => void {
      // Each entry is a function that ends one thing. `queue.stop` and `closeStream` are listed
      // without being called, so they run only at the end.
      const ends = [
        keepOfflineContext(context),
        nameSelected(context),
        keepReasoning(context),
        keepStoppedAnswers(context),
        reclaimOnce(context),
        watch(core, ['authPhase'], followStream),
        watch(core, ['localQueue'], queue.save),
        watch(core, ['authPhase', 'liveBusySeq70', 'localQueue', 'allBots', 'sending'], queue.run),
        whenPersonLeaves(queue.forget),
        queue.stop,
        closeStream,
      ];
      // The session may have connected before this code was loaded, so the phase is looked at once
      // here, without waiting for its next change.
      followStream();
      // The same holds for a local queue that was filled earlier: it is saved once before it
      // starts.
      queue.save();
      queue.start();
      return () => endAll(ends);
    },
  };
}
