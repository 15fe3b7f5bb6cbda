import { EngineError, getErrorStatus } from '../../../engine/errors';
import { isOfflineError } from '../session/sessionRules';

/**
 * Returns true if a message may be delivered by a later attempt. An expired session (401) is
 * temporary, because the user can sign in again.
 */
export const isTemporaryFailure = (error: unknown, isOnline: boolean) =>
  isOfflineError(error, !isOnline) || getErrorStatus(error) === 401;

/** The delay after this number of failed attempts, in ms: 1, 2, 4 … at most 30 seconds. */
export const getRetryDelay = (attempts: number) => Math.min(30_000, 1000 * 2 ** (attempts - 1));

/** The message can never be delivered, because somebody has deleted its bot or thread. */
const isTargetGone = (error: EngineError) =>
  error.code === 'bot_not_found' || error.code === 'thread_not_found';

/**
 * Returns whether an error means that the engine has no queue for follow-ups. This page then
 * keeps the queue itself.
 */
export const isFollowUpUnsupported = (error: unknown): boolean =>
  error instanceof EngineError &&
  !isTargetGone(error) &&
  ([404, 405, 501].includes(error.status) ||
    (error.status === 400 && /follow\s*-?up/i.test(error.message)));
