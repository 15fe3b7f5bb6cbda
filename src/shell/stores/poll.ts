interface Poll {
  subscribe(listener: () => void): () => void;
  /** What the poll follows, or null while there is nothing to follow. A new value starts anew. */
  subject(): string | null;
  everyMs: number;
  tick(): void;
  /** Called at once when a subject appears. */
  onBegin?(): void;
}

/** Calls `tick` at every interval at which the page is visible. Returns the end of the poll. */
export function startPoll({ subscribe, subject, everyMs, tick, onBegin }: Poll): () => void {
  let followed: string | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  function follow(): void {
    const next = subject();
    if (next === followed) return;
    followed = next;
    clearInterval(timer);
    if (next === null) return;
    timer = setInterval(() => {
      if (document.visibilityState === 'visible') tick();
    }, everyMs);
    onBegin?.();
  }

  const unsubscribe = subscribe(follow);
  follow();
  return () => {
    unsubscribe();
    clearInterval(timer);
  };
}
