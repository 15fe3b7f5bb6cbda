import { getErrorStatus, isOfflineError } from '../../shell/engineState/session/sessionRules';

/** Whether the same message may go out later. After an expired session it does so by itself. */
export const isTemporaryFailure = (error: unknown, isOnline: boolean) =>
  isOfflineError(error, !isOnline) || getErrorStatus(error) === 401;
