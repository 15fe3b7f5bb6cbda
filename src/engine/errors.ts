/** A failed engine call. `status` is 0 when no answer arrived or nothing was sent. */
export class EngineError extends Error {
  override readonly name = 'EngineError';

  constructor(
    message: string,
    readonly status = 0,
    readonly code?: string,
    readonly unavailable = false,
  ) {
    super(message);
  }
}
