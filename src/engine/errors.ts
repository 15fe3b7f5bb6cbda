/** A failed engine call. `status` is 0 when no answer arrived or nothing was sent. */
export class EngineError extends Error {
  override readonly name = 'EngineError';

  constructor(
    message: string,
    readonly status = 0,
    readonly code?: string,
    readonly unavailable = false,
    /** When a call that was refused for now may succeed, in ms since the epoch. */
    readonly retryAt: number | null = null,
  ) {
    super(message);
  }
}

/** The engine holds this message already: an earlier answer got lost on its way. */
export const isDuplicateSend = (error: unknown) =>
  error instanceof EngineError &&
  error.status === 409 &&
  error.code === 'sendId already belongs to another message';
