interface PollOptions {
  subscribe(listener: () => void): () => void;
  /** What to poll for, or null to stop. A new value restarts the polling. */
  subject(): string | null;
  intervalMs: number;
  tick(): void;
  /** Called immediately when the polling starts. */
  onBegin?(): void;
}

/**
 * Calls `tick` at each interval while the page is visible. Returns a function that stops the
 * polling.
 */
export function startPoll({
  subscribe,
  subject,
  intervalMs,
  tick,
  onBegin,
}: PollOptions): () => void {
  let current: string | null = null;
  let timer: ReturnType<typeof setInterval> | undefined;

  function update(): void {
    const next = subject();
    if (next === current) return;
    current = next;
    clearInterval(timer);
    if (next === null) return;
    timer = setInterval(() => {
      if (document.visibilityState === 'visible') tick();
    }, intervalMs);
    onBegin?.();
  }

  const unsubscribe = subscribe(update);
  update();
  return () => {
    unsubscribe();
    clearInterval(timer);
  };
}
