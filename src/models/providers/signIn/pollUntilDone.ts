interface PollOptions<Seen> {
  initialDelayMs: number;
  load: () => Promise<Seen>;
  /** Both callbacks return the delay before the next request in ms, or null to stop. */
  onResult: (seen: Seen) => number | null;
  onFailure: (error: unknown) => number | null;
}

/**
 * Repeats `load` until a callback returns null, with only one request at a time. Returns a
 * function that stops this and ignores a late response.
 */
export function pollUntilDone<Seen>({
  initialDelayMs,
  load,
  onResult,
  onFailure,
}: PollOptions<Seen>): () => void {
  let isStopped = false;
  let timer = window.setTimeout(poll, initialDelayMs);

  async function poll() {
    const handleOutcome = await load().then(
      (seen) => () => onResult(seen),
      (error: unknown) => () => onFailure(error),
    );
    const delayMs = isStopped ? null : handleOutcome();
    if (delayMs !== null) timer = window.setTimeout(poll, delayMs);
  }
  return () => {
    isStopped = true;
    window.clearTimeout(timer);
  };
}
