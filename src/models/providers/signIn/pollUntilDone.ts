interface PollOptions<Seen> {
  initialDelayMs: number;
  load: () => Promise<Seen>;
  /** Both callbacks return the delay before the next request in ms, or null to stop. */
  onResult: (seen: Seen) => number | null;
  onFailure: (error: unknown) => number | null;
}

/**
 * Calls `load` again and again until `onResult` or `onFailure` returns null. A new request starts
 * only after the last one has finished. Returns a function that stops the polling.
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
