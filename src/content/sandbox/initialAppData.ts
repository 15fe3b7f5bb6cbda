let handoff: { stateKey: string; data: unknown; at: number } | null = null;

/** Stores new data for the next app that opens with this state key. */
export function setHydrateHandoff(stateKey: string, data: unknown): void {
  handoff = { stateKey, data, at: Date.now() };
}

/** Returns the stored data for this app once, if it is less than a minute old. */
export function takeHydrateHandoff(stateKey: string): unknown {
  if (handoff?.stateKey !== stateKey || Date.now() - handoff.at > 60_000) return undefined;
  const { data } = handoff;
  handoff = null;
  return data;
}
