interface Looking<Seen> {
  firstWait: number;
  ask: () => Promise<Seen>;
  /** Both give how long to wait before the next look; null ends it. */
  onSeen: (seen: Seen) => number | null;
  onFailure: (error: unknown) => number | null;
}

/** Asks again and again, never twice at a time. An answer that comes after the stop is dropped. */
export function lookAgain<Seen>({ firstWait, ask, onSeen, onFailure }: Looking<Seen>): () => void {
  let isStopped = false;
  let timer = window.setTimeout(look, firstWait);

  async function look() {
    const takeUp = await ask().then(
      (seen) => () => onSeen(seen),
      (error: unknown) => () => onFailure(error),
    );
    const wait = isStopped ? null : takeUp();
    if (wait !== null) timer = window.setTimeout(look, wait);
  }
  return () => {
    isStopped = true;
    window.clearTimeout(timer);
  };
}
