let handoff: { stateKey: string; data: unknown; at: number } | null = null;

/** Keeps new data for an app that is about to open. `stateKey` identifies the app. */
export function setHydrateHandoff(stateKey: string, data: unknown): void {
  handoff = { stateKey, data, at: Date.now() };
}

/**
 * Returns the data that was kept for this app, if it is less than a minute old. Each app receives
 * it only once.
 */
export function takeHydrateHandoff(stateKey: string): unknown {
  if (handoff?.stateKey !== stateKey || Date.now() - handoff.at > 60_000) return undefined;
  const { data } = handoff;
  handoff = null;
  return data;
}
