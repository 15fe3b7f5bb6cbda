let slot: { stateKey: string; data: unknown; at: number } | null = null;

/** Leaves fresh data for the next app that opens with this state key. */
export function setHydrateHandoff(stateKey: string, data: unknown): void {
  slot = { stateKey, data, at: Date.now() };
}

/** The data left for this app within the last minute; it is given out once. */
export function takeHydrateHandoff(stateKey: string): unknown {
  if (slot?.stateKey !== stateKey || Date.now() - slot.at > 60_000) return undefined;
  const { data } = slot;
  slot = null;
  return data;
}
