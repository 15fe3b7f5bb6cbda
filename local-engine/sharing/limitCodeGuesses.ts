import { ApiError } from '../base/http/apiError';
import type { Workspace } from '../context';
import { SharingError } from './sharingErrors';

/**
 * Runs `work` with a code that a person has entered. Unknown codes are counted, and too many of
 * them block further attempts.
 */
export function limitCodeGuesses<Result>(
  { rateLimiter, person }: Workspace,
  work: () => Result,
  sender = person,
): Result {
  try {
    rateLimiter.requireBelowLimit('sender', sender);
  } catch (error) {
    throw error instanceof ApiError ? new SharingError('ERR_RATE_LIMITED') : error;
  }
  try {
    return work();
  } catch (error) {
    const isGuess = error instanceof SharingError && error.code === 'ERR_INVITE_NOT_FOUND';
    if (isGuess) rateLimiter.countAttempt('sender', sender);
    throw error;
  }
}
