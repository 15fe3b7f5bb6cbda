import { getErrorStatus, isOfflineError } from '../../shell/engineState/session/sessionRules';

/**
 * Returns true if a retry may succeed. An expired session (401) is temporary, because the user
 * can sign in again.
 */
export const isTemporaryFailure = (error: unknown, isOnline: boolean) =>
  isOfflineError(error, !isOnline) || getErrorStatus(error) === 401;
