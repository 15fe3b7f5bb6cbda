const listeners = new Set<() => void>();

export function onRefreshActivity(listener: () => void): () => void {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

/** Asks the open tab to read the log anew. */
export function refreshActivityTab(): void {
  for (const listener of listeners) listener();
}
