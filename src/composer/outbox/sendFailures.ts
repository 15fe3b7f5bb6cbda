import { EngineError } from '../../engine/errors';
import { isOfflineError, statusOf } from '../../shell/engineState/sessionRules';

/** The engine holds this message already: an earlier answer got lost on its way. */
export const isDuplicateSend = (error: unknown) =>
  error instanceof EngineError &&
  error.status === 409 &&
  error.code === 'sendId already belongs to another message';

/** Whether the same message may go out later. After an expired session it does so by itself. */
export const isTemporaryFailure = (error: unknown, isOnline: boolean) =>
  isOfflineError(error, !isOnline) || statusOf(error) === 401;
