/*
 * Lets callers use the actions of the engine state before their code has been fetched. Each name
 * in the list becomes a function that hands its arguments to `callLater`, while `start` and
 * `reconnectStream` ask the same part whether it is there. The context and `signOut` are passed on
 * when the half is built.
 */
import { startAfterFirstScreen } from '../../engine/loading/firstScreen';
import { callLater, laterPart } from '../../engine/loading/laterPart';
import { loadOnce } from '../../engine/loading/loadOnce';
import type { InnerContext } from './context';
import type { LaterHalf } from './laterHalf';

type LaterActions = LaterHalf['actions'];
type LaterName = keyof LaterActions;

/** The verbs whose code comes after the first conversation. The type keeps the list complete. */
const names: Record<LaterName, 1> = {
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
 * The other mention of `./laterHalf` is a type import, which is erased; importing a value from it
 * would pull the code into the first load.
 */
const half = loadOnce(() => import('./laterHalf'));
export const loadLaterHalf = half.load;

export type LaterState = ReturnType<typeof createLaterState>;

/** Stands for the later half of the engine state, and loads it when the first screen is there. */
export function createLaterState(context: InnerContext, signOut: () => void) {
  const part = laterPart(half, ({ createLaterHalf }) => createLaterHalf(context, signOut));
  // The cast relies on `part` being available whenever this callback runs.
  const actions = laterPart(half, () => (part.find() as LaterHalf).actions);

  return {
    actions: Object.fromEntries(
      Object.keys(names).map((name) => [
        name,
        (...args: unknown[]) => callLater(actions, name, args),
      ]),
    ) as unknown as LaterActions,

    reconnectStream: () => part.find()?.reconnectStream(),

    // `start` returns a function, so the right side runs only while the half is not found.
    start: () =>
      part.find()?.start() ?? startAfterFirstScreen(async () => (await part.load()).start()),
  };
}
