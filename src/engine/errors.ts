/** A failed engine request. `status` is 0 if there was no response or if nothing was sent. */
export class EngineError extends Error {
  override readonly name = 'EngineError';

  constructor(
    message: string,
    readonly status = 0,
    readonly code?: string,
    readonly unavailable = false,
    /** When a temporarily refused request may succeed, in ms since the epoch. */
    readonly retryAt: number | null = null,
  ) {
    super(message);
  }
}

/** The status of the response that rejected a request, or 0 if there was none. */
export const getErrorStatus = (error: unknown): number =>
  error instanceof EngineError ? error.status : 0;

/**
 * True if the engine already has the message, because the response to an earlier attempt was
 * lost.
 */
export const isDuplicateSend = (error: unknown) =>
  error instanceof EngineError &&
  error.status === 409 &&
  error.code === 'sendId already belongs to another message';

/** True if the bot was lent to the user, who may no longer write to it. */
export const hasAccessEnded = (error: unknown) =>
  error instanceof EngineError && error.code === 'ERR_LEASE_EXPIRED_READONLY';
